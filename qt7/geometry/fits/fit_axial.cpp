#include "qt7/geometry/fits/fit_axial.h"

#include <algorithm>
#include <array>
#include <limits>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/axial_solver.h"
#include "qt7/geometry/fits/few_hits.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/pushes.h"

namespace qt7 {
namespace {

constexpr int kSearchedDirections = 150, kRefinedStarts = 8;
// A surface that leaves more than this share of how the hits stand out of a plane may be the wrong
// one, and so may one that doesn't face the probe.
constexpr double kGoodShare = 0.01, kFacing = 0.02;
// But one that does face the probe may leave this share. Four hits on each level of a somewhat oval
// ring can lie exactly on a cylinder across it.
constexpr double kRoughShare = 0.05;
// Surfaces that pass this near to the hits, in mm, fit equally well: a short arc on two levels also
// lies on a cylinder that touches both levels, and differs from it by less than any real part's
// form.
constexpr double kOrdinaryForm = 0.01;
constexpr double kRounding = 1e-6, kFurthestApex = 1e7;

// Levels of hits lie on circles: the axis is at right angles to the first, or joins two of them.
struct LikelyAxes {
  std::array<Vec3, 2> axes;
  int count = 0;
};

LikelyAxes likely_axes(std::span<const Vec3> hits) {
  LikelyAxes found;
  FeatureRec first, second;
  if (circle_3points(hits[0].v, hits[1].v, hits[2].v, first) < 0) return found;
  found.axes[found.count++] = first.ijk;
  const int next_level = split_into_levels(static_cast<int>(hits.size())).size(0);
  if (next_level + 3 > static_cast<int>(hits.size())) return found;
  const Vec3* level = &hits[next_level];
  Vec3 axis = first.xyz;
  if (circle_3points(level[0].v, level[1].v, level[2].v, second) == kOk &&
      line_2points(second.xyz, axis.v) == kOk)
    found.axes[found.count++] = axis;
  return found;
}

// How much the normals at the hits are turned from the probing directions: the sum of 1 - cosine. 0
// as well when the hits don't know where the probe came from.
double turned_from_probe(std::span<const SetPoint> hits, const AxialSurface& surface) {
  double sum = 0;
  for (const SetPoint& hit : hits) {
    const double size = m_vectleng(hit.ijk);
    if (size > D_PT5) sum += 1 - std::fabs(dot(surface.normal(hit.xyz), hit.ijk)) / size;
  }
  return sum;
}

// Directions at right angles to a surface make the same angle with its axis: as points they lie in
// a plane across it.
bool axis_of_directions(std::span<const SetPoint> hits, Vec3& axis) {
  std::array<Vec3, kMaxHits> directions;
  int count = 0;
  for (const SetPoint& hit : hits) {
    const double size = m_vectleng(hit.ijk);
    if (size > D_PT5) directions[count++] = 1 / size * Vec3(hit.ijk);
  }
  Scatter scatter;
  if (count < 3 || !find_scatter({directions.data(), static_cast<size_t>(count)}, scatter))
    return false;
  axis = scatter.axes[2];
  return scatter.sizes[1] > 2 * scatter.sizes[2];
}

struct RankedStart {
  double squares = std::numeric_limits<double>::infinity();
  AxialSurface surface;
};
using RankedStarts = std::array<RankedStart, kRefinedStarts>;

// Starts in all directions, the most promising first.
RankedStarts search_starts(const AxialHits& hits, const Vec3& middle, const Scatter& scatter) {
  RankedStarts starts;
  const auto consider = [&](const Vec3& direction) {
    RankedStart start;
    if (!start_along(hits, direction, middle, start.surface)) return;
    start.squares = sum_of_squares(hits, start.surface);
    if (!(start.squares < starts.back().squares)) return;
    starts.back() = start;
    std::sort(starts.begin(), starts.end(),
              [](const RankedStart& a, const RankedStart& b) { return a.squares < b.squares; });
  };
  for (const Vec3& axis : likely_directions(hits.at, scatter, kSearchedDirections)) consider(axis);
  return starts;
}

void point_to_apex(AxialSurface& cone) {
  double c = std::cos(cone.angle), s = std::sin(cone.angle);
  if (c < 0) {
    c = -c;
    cone.axis = -cone.axis;
    cone.offset = -cone.offset;
  }
  if (s < 0) {
    s = -s;
    cone.axis = -cone.axis;
  }
  cone.angle = std::atan2(s, c);
}

// The least sum of squares wins. But several surfaces can go through the same few hits, as three
// cylinders do through the corners of a box: of those that fit equally well, one faces the probe.
class Choice {
 public:
  Choice(std::span<const SetPoint> touched, const AxialHits& hits, const Scatter& scatter)
      : touched_(touched), hits_(hits), scatter_(scatter), middle_(centroid(hits.at)) {}

  int find(AxialSurface& surface) {
    if (!try_likely_axes()) {
      lprintf(trace::kMath, "fit_axial: no likely axis leads to a good surface\n");
      for (const RankedStart& start : search_starts(hits_, middle_, scatter_))
        if (std::isfinite(start.squares)) try_start(start.surface);
    }
    if (found_.empty()) return failure_;
    const Candidate& chosen = best();
    // A plane is a surface without end. Where it fits better, so do larger and larger ones.
    if (chosen.deviation > scatter_.sizes[2] + kRounding) return kErrDegenerate;
    if (is_single_level(scatter_, chosen.surface)) return kErrDegenerate;
    surface = chosen.surface;
    return kOk;
  }

 private:
  struct Candidate {
    AxialSurface surface;
    double deviation, turned;  // means over the hits
  };

  const Candidate& best() {
    std::ranges::stable_sort(found_, {}, &Candidate::deviation);
    // The fewer hits are left over, the more it is chance which of two surfaces leaves less.
    const double least = found_[0].deviation;
    const double chance = (2 * least + kGoodShare * scatter_.sizes[2]) / hits_.spare();
    const double equal =
        pushes_differ(touched_) ? std::max(least + chance, kOrdinaryForm) : least + kRounding;
    const double rough = pushes_differ(touched_) ? kRoughShare * scatter_.sizes[2] : 0;
    const Candidate* best = &found_[0];
    for (const Candidate& other : found_) {
      const double most = other.turned <= kFacing ? std::max(equal, rough) : equal;
      if (other.deviation <= most && other.turned < best->turned / 4) best = &other;
    }
    return *best;
  }

  bool try_likely_axes() {
    Vec3 axis;
    if (axis_of_directions(touched_, axis) && try_axis(axis)) return true;
    const LikelyAxes likely = likely_axes(hits_.at);
    for (int i = 0; i < likely.count; ++i)
      if (try_axis(likely.axes[i])) return true;
    return false;
  }

  bool try_axis(const Vec3& axis) {
    AxialSurface start;
    return start_along(hits_, axis, middle_, start) && try_start(start);
  }

  // True when there is no need to look further.
  bool try_start(AxialSurface candidate) {
    const Refined refined = refine(hits_, Care::kResult, candidate);
    int tried = refined.result;
    if (tried == kOk && !refined.determined) tried = kErrDegenerate;
    // A cone that is as good as a cylinder.
    if (tried == kOk && hits_.kind == AxialKind::kConeSurface &&
        !(std::fabs(candidate.offset) < kFurthestApex * std::fabs(std::sin(candidate.angle))))
      tried = kErrDegenerate;
    if (tried != kOk) {
      failure_ = tried;
      return false;
    }
    const double count = hits_.count();
    const Candidate& added = found_.emplace_back(candidate, std::sqrt(refined.squares / count),
                                                 turned_from_probe(touched_, candidate) / count);
    return added.deviation <= kGoodShare * scatter_.sizes[2] && added.turned <= kFacing;
  }

  std::span<const SetPoint> touched_;
  const AxialHits& hits_;
  const Scatter& scatter_;
  Vec3 middle_;
  std::vector<Candidate> found_;
  int failure_ = kErrDegenerate;
};

int choose_among_few(std::span<const SetPoint> touched, AxialHits hits,
                     std::span<const StandOff> sides, const Scatter& scatter,
                     AxialSurface& surface) {
  FewHits few(touched, scatter);
  for (const StandOff& side : sides) {
    hits.stand_off = &side;
    few.search(hits);
  }
  return few.choose(surface);
}

int choose_among_many(std::span<const SetPoint> touched, AxialHits hits,
                      std::span<const StandOff> sides, const Scatter& scatter,
                      AxialSurface& surface) {
  double least = std::numeric_limits<double>::infinity();
  int result = kErrDegenerate;
  for (const StandOff& side : sides) {
    hits.stand_off = &side;
    AxialSurface found;
    const int failed = Choice(touched, hits, scatter).find(found);
    if (failed < 0 && least == std::numeric_limits<double>::infinity()) result = failed;
    if (failed < 0 || side.side * along_pushes(touched, found.normals(hits.at)) > 0) continue;
    if (const double squares = sum_of_squares(hits, found); squares < least) {
      least = squares;
      surface = found;
      result = kOk;
    }
  }
  return result;
}

}  // namespace

double AxialSurface::deviation(const Vec3& point) const {
  const Vec3 d = point - place;
  const double h = dot(d, axis);
  return length(d - h * axis) * std::cos(angle) + h * std::sin(angle) - offset;
}

Vec3 AxialSurface::normal(const Vec3& point) const {
  const Vec3 d = point - place, out = d - dot(d, axis) * axis;
  return std::cos(angle) / length(out) * out + std::sin(angle) * axis;
}

std::vector<Vec3> AxialSurface::normals(std::span<const Vec3> points) const {
  std::vector<Vec3> normals;
  for (const Vec3& point : points) normals.push_back(normal(point));
  return normals;
}

int fit_axial(std::span<const SetPoint> touched, AxialKind kind, AxialSurface& surface) {
  const HitPositions positions(touched);
  Scatter scatter;
  std::vector<StandOff> sides;
  if (!find_scatter(positions, scatter)) return kErrDegenerate;
  int result = possible_stand_offs(touched, sides);
  if (result < 0) return result;
  const auto choose = touched.size() <= kFewHits ? choose_among_few : choose_among_many;
  result = choose(touched, {positions, kind}, sides, scatter, surface);
  if (result == kOk && kind == AxialKind::kConeSurface) point_to_apex(surface);
  trace_vector("result xyz ", surface.place);
  trace_vector("result ijk ", surface.axis);
  return result;
}

int refit_axial(std::span<const SetPoint> touched, AxialKind kind, AxialSurface& surface) {
  const HitPositions positions(touched);
  double moved = 0;
  for (const Vec3& hit : std::span<const Vec3>(positions)) moved += surface.deviation(hit);
  surface.offset += moved / positions.size();
  const int result = settle({positions, kind}, surface);
  if (result == kOk && kind == AxialKind::kConeSurface) point_to_apex(surface);
  return result;
}

}  // namespace qt7
