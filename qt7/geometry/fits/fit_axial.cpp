#include "qt7/geometry/fits/fit_axial.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/solvers.h"

namespace qt7 {
namespace {

constexpr int kMostIterations = 100;
constexpr double kMostDamping = 1e10;
constexpr int kSearchedDirections = 150, kRefinedStarts = 8;
constexpr size_t kHitsForLevels = 9;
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
// What an unknown must change at the hits beyond all others, squared. Too few places, or a single
// level, leave one without effect.
constexpr double kLeastAdded = 1e-13;

using Unknowns = std::array<double, kMostUnknowns>;

struct Sides {
  Vec3 x, y;
  explicit Sides(const Vec3& axis) {
    Vec3 unit;
    unit[std::fabs(axis[0]) < 0.6 ? 0 : 1] = 1;
    x = cross(axis, unit);
    x = 1 / length(x) * x;
    y = cross(axis, x);
  }
};

double sum_of_squares(std::span<const Vec3> hits, const AxialSurface& surface) {
  const double c = std::cos(surface.angle), s = std::sin(surface.angle);
  double sum = 0;
  for (const Vec3& hit : hits) {
    const Vec3 d = hit - surface.place;
    const double h = dot(d, surface.axis);
    const double e = length(d - h * surface.axis) * c + h * s - surface.offset;
    sum += e * e;
  }
  return sum;
}

// Moves the place along the axis to where it is next to the middle of the hits: there a shift and a
// tilt of the axis hardly depend on each other.
void recentre(const Vec3& middle, AxialSurface& surface) {
  const double along = dot(middle - surface.place, surface.axis);
  surface.place = surface.place + along * surface.axis;
  surface.offset -= along * std::sin(surface.angle);
}

// Normal equations for small changes: two shifts and two tilts across the axis, the offset, and for
// cones the angle. So no direction of the axis is special.
class Equations {
 public:
  Equations(const AxialSurface& surface, int unknowns)
      : surface_(surface), sides_(surface.axis), unknowns_(unknowns) {}

  bool build(std::span<const Vec3> hits) {
    const double c = std::cos(surface_.angle), s = std::sin(surface_.angle);
    for (const Vec3& hit : hits) {
      const Vec3 d = hit - surface_.place;
      const double x = dot(d, sides_.x), y = dot(d, sides_.y), h = dot(d, surface_.axis);
      const double radius = std::sqrt(x * x + y * y);
      if (!(radius > 0)) return false;
      const double e = radius * c + h * s - surface_.offset;
      const double along = s - c * h / radius;
      const Unknowns row = {-c * x / radius,   -c * y / radius, along * x, along * y, -1,
                            h * c - radius * s};
      for (int i = 0; i < unknowns_; ++i) {
        right_[i] -= e * row[i];
        for (int j = i; j < unknowns_; ++j) matrix_[i][j] += row[i] * row[j];
      }
    }
    for (int i = 0; i < unknowns_; ++i)
      for (int j = 0; j < i; ++j) matrix_[i][j] = matrix_[j][i];
    return true;
  }

  bool solve(double damping, AxialSurface& next) const {
    double m[kMostUnknowns][kMostUnknowns], sign;
    std::copy_n(&matrix_[0][0], kMostUnknowns * kMostUnknowns, &m[0][0]);
    for (int i = 0; i < unknowns_; ++i) m[i][i] *= 1 + damping;
    Unknowns change = right_;
    int rows[kMostUnknowns];
    if (ludcmp(m, unknowns_, rows, sign) != 0) return false;
    lubksb(m, unknowns_, rows, change.data());
    next = surface_;
    next.place = next.place + change[0] * sides_.x + change[1] * sides_.y;
    next.axis = next.axis + change[2] * sides_.x + change[3] * sides_.y;
    next.axis = 1 / length(next.axis) * next.axis;
    next.offset += change[4];
    next.angle += change[5];
    return true;
  }

  // False when the hits leave the surface free to change.
  bool determine(double size) const {
    const double units[] = {1, 1, size, size, 1, size};  // tilts and angles move hits this far
    double m[kMostUnknowns][kMostUnknowns];
    for (int i = 0; i < unknowns_; ++i)
      for (int j = 0; j < unknowns_; ++j) m[i][j] = matrix_[i][j] / (units[i] * units[j]);
    for (int step = 0; step < unknowns_; ++step) {
      int largest = 0;
      for (int i = 1; i < unknowns_; ++i)
        if (m[i][i] > m[largest][largest]) largest = i;
      const double added = m[largest][largest];
      if (!(added > kLeastAdded)) return false;
      Unknowns row;
      std::copy_n(m[largest], unknowns_, row.begin());
      for (int i = 0; i < unknowns_; ++i)
        for (int j = 0; j < unknowns_; ++j) m[i][j] -= row[i] * row[j] / added;
      m[largest][largest] = 0;
    }
    return true;
  }

 private:
  const AxialSurface& surface_;
  Sides sides_;
  int unknowns_;
  double matrix_[kMostUnknowns][kMostUnknowns] = {};
  Unknowns right_ = {};
};

// Gauss-Newton steps, damped where a full one would lead away.
int refine(std::span<const Vec3> hits, AxialKind kind, AxialSurface& surface, double& squares) {
  const int unknowns = kind == AxialKind::kConeSurface ? 6 : 5;
  const double count = static_cast<double>(hits.size());
  const Vec3 middle = centroid(hits);
  double size = 0, damping = 0;
  for (const Vec3& hit : hits) size = std::max(size, length(hit - middle));
  bool settled = false;
  squares = sum_of_squares(hits, surface);
  for (int iteration = 0; iteration < kMostIterations; ++iteration) {
    recentre(middle, surface);
    Equations equations(surface, unknowns);
    if (!equations.build(hits)) return kErrDegenerate;
    AxialSurface next;
    double next_squares;
    for (;;) {
      next_squares = std::numeric_limits<double>::infinity();
      if (equations.solve(damping, next)) next_squares = sum_of_squares(hits, next);
      if (next_squares <= squares * (1 + 1e-12) + count * 1e-24) break;
      damping = damping == 0 ? 1e-3 : damping * 10;
      if (damping > kMostDamping) {
        next = surface;
        next_squares = squares;
        break;
      }
    }
    const double change = std::fabs(squares - next_squares);
    surface = next;
    squares = next_squares;
    damping = damping > 1e-6 ? damping / 10 : 0;
    // Sums of large parts never repeat to the last digit, so the change is also seen against them.
    const bool small = change <= count * 1e-14 || change <= 1e-12 * squares;
    if (small && settled) return equations.determine(size) ? kOk : kErrDegenerate;
    settled = small;
  }
  return kErrSystem;
}

// With a known axis the rest follows from linear equations.
bool start_along(std::span<const Vec3> hits, AxialKind kind, const Vec3& axis, const Vec3& middle,
                 AxialSurface& start) {
  const bool cone = kind == AxialKind::kConeSurface;
  const int unknowns = cone ? 4 : 3, count = static_cast<int>(hits.size());
  const Sides sides(axis);
  double a[kMaxHits][kMostUnknowns], b[kMaxHits], x[kMostUnknowns] = {};
  double size = 0, lowest = 0, highest = 0;
  for (const Vec3& hit : hits) size = std::max(size, length(hit - middle));
  for (int i = 0; i < count; ++i) {
    const Vec3 d = 1 / size * (hits[i] - middle);
    const double px = dot(d, sides.x), py = dot(d, sides.y), h = dot(d, axis);
    a[i][0] = 2 * px;
    a[i][1] = 2 * py;
    a[i][2] = 1;
    a[i][3] = h;
    b[i] = px * px + py * py;
    lowest = std::min(lowest, h);
    highest = std::max(highest, h);
  }
  if (householder(a, b, x, unknowns, count) != 0) return false;
  const double squared_radius = x[2] + x[0] * x[0] + x[1] * x[1];
  const auto radius_at = [&](double h) {
    return std::sqrt(std::max(squared_radius + x[3] * h, 0.0));
  };
  const double slope =
      cone && highest > lowest ? (radius_at(lowest) - radius_at(highest)) / (highest - lowest) : 0;
  start.axis = axis;
  start.place = middle + size * (x[0] * sides.x + x[1] * sides.y);
  start.angle = std::atan(slope);
  start.offset = size * (radius_at(lowest) + slope * lowest) * std::cos(start.angle);
  return true;
}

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
  const double c = std::cos(surface.angle), s = std::sin(surface.angle);
  double sum = 0;
  for (const SetPoint& hit : hits) {
    const double size = m_vectleng(hit.ijk);
    if (size <= D_PT5) continue;
    const Vec3 d = Vec3(hit.xyz) - surface.place;
    const Vec3 out = d - dot(d, surface.axis) * surface.axis;
    const Vec3 normal = c / length(out) * out + s * surface.axis;
    sum += 1 - std::fabs(dot(normal, hit.ijk)) / size;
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

// Hits that all come from one side say little about the surface's normals.
bool directions_differ(std::span<const SetPoint> hits) {
  constexpr double kCosineOfTenDegrees = 0.985;
  const Vec3 first = hits[0].ijk;
  return std::ranges::any_of(hits, [&](const SetPoint& hit) {
    return dot(first, hit.ijk) < kCosineOfTenDegrees * length(first) * length(hit.ijk);
  });
}

struct RankedStart {
  double squares = std::numeric_limits<double>::infinity();
  AxialSurface surface;
};
using RankedStarts = std::array<RankedStart, kRefinedStarts>;

// Starts in all directions, the most promising first.
RankedStarts search_starts(std::span<const Vec3> hits, AxialKind kind, const Vec3& middle,
                           const Scatter& scatter) {
  RankedStarts starts;
  const auto consider = [&](const Vec3& direction) {
    RankedStart start;
    if (!start_along(hits, kind, direction, middle, start.surface)) return;
    start.squares = sum_of_squares(hits, start.surface);
    if (!(start.squares < starts.back().squares)) return;
    starts.back() = start;
    std::sort(starts.begin(), starts.end(),
              [](const RankedStart& a, const RankedStart& b) { return a.squares < b.squares; });
  };
  for (const Vec3& axis : scatter.axes) consider(axis);
  // A long feature is found only from a start very near its axis. In whatever order they were
  // taken, three of the first hits mostly lie on one level.
  const size_t first = std::min(hits.size(), kHitsForLevels);
  for (size_t i = 0; i < first; ++i)
    for (size_t j = 0; j < i; ++j)
      for (size_t k = 0; k < j; ++k) {
        const Vec3 normal = cross(hits[j] - hits[i], hits[k] - hits[i]);
        if (length(normal) > 0) consider(1 / length(normal) * normal);
      }
  const double turn = D_PI * (3 - std::sqrt(5.0));
  for (int i = 0; i < kSearchedDirections; ++i) {
    const double z = (i + 0.5) / kSearchedDirections, across = std::sqrt(1 - z * z);
    consider({across * std::cos(i * turn), across * std::sin(i * turn), z});
  }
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
  Choice(std::span<const SetPoint> hits, AxialKind kind)
      : hits_(hits), positions_(hits), kind_(kind), middle_(centroid(positions_)) {}

  int find(const AxialSurface* given, AxialSurface& surface) {
    if (!find_scatter(positions_, scatter_)) return kErrDegenerate;
    if (!(given && try_start(*given)) && !try_likely_axes()) {
      lprintf(trace::kMath, "fit_axial: no likely axis leads to a good surface\n");
      for (const RankedStart& start : search_starts(positions_, kind_, middle_, scatter_))
        if (std::isfinite(start.squares)) try_start(start.surface);
    }
    if (found_.empty()) return failure_;
    if (free_ && free_->turned < best().turned / 4 && stands_alone(free_->surface))
      found_.push_back(*free_);
    const Candidate& chosen = best();
    // A plane is a surface without end. Where it fits better, so do larger and larger ones.
    if (chosen.deviation > scatter_.sizes[2] + kRounding) return kErrDegenerate;
    if (is_single_level(chosen.surface)) return kErrDegenerate;
    surface = chosen.surface;
    return kOk;
  }

 private:
  struct Candidate {
    AxialSurface surface;
    double deviation, turned;  // means over the hits
  };

  // Where only the roughness of the hits tilts the axis.
  bool is_single_level(const AxialSurface& surface) const {
    constexpr double kLeastHeight = 1e-3, kUpright = 0.9;
    return scatter_.sizes[2] <= kLeastHeight * scatter_.sizes[0] &&
           std::fabs(dot(surface.axis, scatter_.axes[2])) > kUpright;
  }

  const Candidate& best() {
    std::ranges::stable_sort(found_, {}, &Candidate::deviation);
    // The fewer hits are left over, the more it is chance which of two surfaces leaves less.
    const int unknowns = kind_ == AxialKind::kConeSurface ? 6 : 5;
    const double spare = std::max(positions_.size() - unknowns, 1);
    const double least = found_[0].deviation;
    const double chance = (2 * least + kGoodShare * scatter_.sizes[2]) / spare;
    const double equal =
        directions_differ(hits_) ? std::max(least + chance, kOrdinaryForm) : least + kRounding;
    const double rough = directions_differ(hits_) ? kRoughShare * scatter_.sizes[2] : 0;
    const Candidate* best = &found_[0];
    for (const Candidate& other : found_) {
      const double most = other.turned <= kFacing ? std::max(equal, rough) : equal;
      if (other.deviation <= most && other.turned < best->turned / 4) best = &other;
    }
    return *best;
  }

  bool try_likely_axes() {
    Vec3 axis;
    if (axis_of_directions(hits_, axis) && try_axis(axis)) return true;
    const LikelyAxes likely = likely_axes(positions_);
    for (int i = 0; i < likely.count; ++i)
      if (try_axis(likely.axes[i])) return true;
    return false;
  }

  bool try_axis(const Vec3& axis) {
    AxialSurface start;
    return start_along(positions_, kind_, axis, middle_, start) && try_start(start);
  }

  // Three hits on one level and an opposite pair on the other hold the axis, but only by the square
  // of its tilt: the equations don't see it. From a little aside the fit comes back to such a
  // surface, and stays beside one that is really free.
  bool stands_alone(const AxialSurface& surface) const {
    constexpr double kAside = 0.03;
    const double size = scatter_.sizes[0];
    const Sides sides(surface.axis);
    for (const Vec3& side : {sides.x, sides.y})
      for (const bool tilt : {true, false}) {
        AxialSurface aside = surface;
        Vec3& moved = tilt ? aside.axis : aside.place;
        moved = moved + kAside * (tilt ? 1 : size) * side;
        aside.axis = 1 / length(aside.axis) * aside.axis;
        double squares;
        refine(positions_, kind_, aside, squares);
        const Vec3 off = cross(aside.place - surface.place, surface.axis);
        if (length(cross(aside.axis, surface.axis)) + length(off) / size > kAside / 4) return false;
      }
    return true;
  }

  // True when there is no need to look further.
  bool try_start(AxialSurface candidate) {
    double squares;
    int tried = refine(positions_, kind_, candidate, squares);
    // A cone that is as good as a cylinder.
    if (tried == kOk && kind_ == AxialKind::kConeSurface &&
        !(std::fabs(candidate.offset) < kFurthestApex * std::fabs(std::sin(candidate.angle))))
      tried = kErrDegenerate;
    const double count = positions_.size();
    const Candidate result = {candidate, std::sqrt(squares / count),
                              turned_from_probe(hits_, candidate) / count};
    if (tried != kOk) {
      failure_ = tried;
      const double turned = free_ ? free_->turned : std::numeric_limits<double>::infinity();
      if (tried == kErrDegenerate && result.turned < turned) free_ = result;
      return false;
    }
    const Candidate& added = found_.emplace_back(result);
    return added.deviation <= kGoodShare * scatter_.sizes[2] && added.turned <= kFacing;
  }

  std::span<const SetPoint> hits_;
  HitPositions positions_;
  AxialKind kind_;
  Vec3 middle_;
  Scatter scatter_;
  std::vector<Candidate> found_;
  std::optional<Candidate> free_;  // faces the probe, but the equations leave it free to change
  int failure_ = kErrDegenerate;
};

}  // namespace

double AxialSurface::deviation(const Vec3& point) const {
  const Vec3 d = point - place;
  const double h = dot(d, axis);
  return length(d - h * axis) * std::cos(angle) + h * std::sin(angle) - offset;
}

int fit_axial(std::span<const SetPoint> hits, AxialKind kind, const AxialSurface* given,
              AxialSurface& surface) {
  const int result = Choice(hits, kind).find(given, surface);
  if (result == kOk && kind == AxialKind::kConeSurface) point_to_apex(surface);
  trace_vector("result xyz ", surface.place);
  trace_vector("result ijk ", surface.axis);
  return result;
}

}  // namespace qt7
