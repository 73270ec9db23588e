#include "qt7/geometry/fits/few_hits.h"

#include <array>
#include <limits>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/fits/pushes.h"

namespace qt7 {
namespace {

constexpr double kRounding = 1e-6;
constexpr double kUnlevel = 0.06;  // from here on the hits may belong to another surface
constexpr double kInfinity = std::numeric_limits<double>::infinity();

// How far the hits stand off levels across the axis, of their distance from it: the best division
// into two to four levels of at least two hits each counts.
double off_levels(const AxialHits& hits, const AxialSurface& surface) {
  constexpr int kMostLevels = 4;
  std::array<double, kFewHits> heights;
  const int count = hits.count();
  double distance = 0;
  for (int i = 0; i < count; ++i) {
    const Vec3 d = hits.at[i] - surface.place;
    heights[i] = dot(d, surface.axis);
    distance += length(d - heights[i] * surface.axis) / count;
    heights[i] -= hits.stand_off->further[i] * std::sin(surface.angle);
  }
  std::sort(heights.begin(), heights.begin() + count);
  const auto squares_within = [&](int from, int to) {
    double mean = 0, squares = 0;
    for (int i = from; i < to; ++i) mean += heights[i] / (to - from);
    for (int i = from; i < to; ++i) squares += (heights[i] - mean) * (heights[i] - mean);
    return squares;
  };
  // least[n]: of the first n hits, divided into as many levels as the loop has reached.
  std::array<double, kFewHits + 1> least;
  for (int n = 0; n <= count; ++n) least[n] = n < 2 ? kInfinity : squares_within(0, n);
  double best = kInfinity;
  for (int levels = 2; levels <= kMostLevels && 2 * levels <= count; ++levels) {
    for (int n = count; n >= 0; --n) {
      double divided = kInfinity;
      for (int from = 2; from + 2 <= n; ++from)
        if (least[from] < kInfinity)
          divided = std::min(divided, least[from] + squares_within(from, n));
      least[n] = divided;
    }
    best = std::min(best, std::sqrt(least[count] / (count - levels)));
  }
  return best / distance;
}

double between_axes(const AxialSurface& a, const AxialSurface& b) {
  return std::asin(std::min(length(cross(a.axis, b.axis)), 1.0));
}

// Three hits on one level and an opposite pair on the other hold the axis, but only by the square
// of its tilt: the equations don't see it. From a little aside the fit comes back to such a
// surface, and stays beside one that is really free.
bool holds_its_size(const AxialHits& hits, const AxialSurface& surface) {
  constexpr double kFirmly = 1e-4, kAside = 0.03, kSameSize = 0.0075;
  if (least_hold(hits, surface) > kFirmly) return true;
  const double reach = reach_of(hits.at);
  const Sides sides(surface.axis);
  const auto returns = [&](AxialSurface aside) {
    aside.axis = 1 / length(aside.axis) * aside.axis;
    refine(hits, Care::kSearch, aside);
    const Vec3 off = cross(aside.place - surface.place, surface.axis);
    return between_axes(aside, surface) <= kAside && length(off) <= kAside / 2 * reach &&
           std::fabs(aside.offset - surface.offset) <= kSameSize * reach;
  };
  for (const Vec3& side : {sides.x, sides.y}) {
    AxialSurface tilted = surface, shifted = surface;
    tilted.axis = tilted.axis + kAside * side;
    shifted.place = shifted.place + kAside * reach * side;
    if (!returns(tilted) || !returns(shifted)) return false;
  }
  AxialSurface larger = surface;
  larger.offset += kAside * reach;
  return returns(larger);
}

}  // namespace

FewHits::FewHits(std::span<const SetPoint> touched, const Scatter& scatter)
    : touched_(touched), scatter_(scatter), pushes_differ_(pushes_differ(touched)) {}

void FewHits::consider(const AxialHits& hits, const Vec3& axis, const Vec3& middle) {
  constexpr double kSame = 1e-4, kSameDeviation = 1e-6, kFurthestApex = 1e7;
  const int side = hits.stand_off->side;
  AxialSurface surface;
  if (!start_along(hits, axis, middle, surface)) return;
  const Refined refined = refine(hits, Care::kSearch, surface);
  if (refined.result != kOk) return;
  if (std::cos(surface.angle) < 0) {  // the same surface seen from the other end
    if (side != 0) return;
    surface.angle = D_PI - surface.angle;
    surface.axis = -surface.axis;
    surface.offset = -surface.offset;
  }
  const double to_apex = std::fabs(surface.offset / std::sin(surface.angle));
  if (hits.kind == AxialKind::kConeSurface && !(to_apex < kFurthestApex)) return;  // a cylinder
  if (side != 0 && side * along_pushes(touched_, surface.normals(hits.at)) > 0) return;
  const double deviation = std::sqrt(refined.squares / hits.count());
  const bool known = std::ranges::any_of(found_, [&](const Candidate& other) {
    return between_axes(other.surface, surface) < kSame &&
           std::fabs(other.surface.offset - surface.offset) < kSame * scatter_.sizes[0] &&
           std::fabs(other.deviation - deviation) < kSameDeviation;
  });
  if (!known) found_.push_back({surface, hits, deviation});
}

void FewHits::search(const AxialHits& hits) {
  constexpr int kSearchedDirections = 80;
  const Vec3 middle = centroid(hits.at);
  for (const Vec3& axis : likely_directions(hits.at, scatter_, kSearchedDirections))
    consider(hits, axis, middle);
}

const FewHits::Candidate& FewHits::best_that_fits() {
  // A lower score means that more speaks for a surface. Pushes that are all alike hardly speak.
  constexpr double kOrdinaryForm = 0.01, kChance = 0.02, kMostUnlevel = 0.2, kAlike = 0.02;
  constexpr double kSlides = 1;  // a ball that is pushed so hardly touches a bore or shaft
  const double least = std::ranges::min_element(found_, {}, &Candidate::deviation)->deviation;
  // The fewer hits are left over, the more it is chance which of two surfaces leaves less.
  const double spare = found_[0].hits.spare();
  double equal = std::max(least + (2 * least + kChance * scatter_.sizes[2]) / spare, kOrdinaryForm);
  if (!pushes_differ_ && spare > 3) equal = least + kRounding;
  for (Candidate& each : found_) {
    each.turned = turned_from_pushes(touched_, each.surface.normals(each.hits.at));
    each.unlevel = off_levels(each.hits, each.surface);
    const bool slides = each.hits.kind == AxialKind::kCylinderSurface && each.turned > kSlides;
    each.score =
        each.deviation > equal
            ? kInfinity
            : (pushes_differ_ ? 1 : kAlike) * each.turned + (slides && each.none_left() ? 1 : 0) +
                  std::min(each.unlevel, kMostUnlevel) / 2 + 10 * spare * (each.deviation - least);
  }
  return *std::ranges::min_element(found_, {}, &Candidate::score);
}

// Four hits on each level of a somewhat oval ring can lie exactly on a cylinder across it.
const FewHits::Candidate* FewHits::rough_one_that_was_meant(const Candidate& best) const {
  constexpr double kRoughShare = 0.05, kFacing = 0.025, kTurnedAway = 0.1;
  if (best.turned < kTurnedAway || !pushes_differ_) return nullptr;
  const auto rough = std::ranges::find_if(found_, [&](const Candidate& other) {
    return other.deviation <= kRoughShare * scatter_.sizes[2] && other.turned <= kFacing &&
           other.unlevel <= kUnlevel;
  });
  return rough == found_.end() ? nullptr : &*rough;
}

// How much better than another surface the chosen one must be. Levels speak for it; so do hits that
// are left over, because hardly another surface goes through all of them.
double FewHits::least_lead(const Candidate& best) const {
  constexpr double kPushedAlike = 0.01, kLevelCylinder = 0.01, kLevelCone = 0.02, kOffLevels = 0.02;
  constexpr double kOffLevelsAndNoneLeft = 0.05;
  const bool off_levels = best.unlevel > kUnlevel;
  if (off_levels && best.none_left()) return kOffLevelsAndNoneLeft;
  if (!pushes_differ_) return kPushedAlike;
  if (off_levels) return kOffLevels;
  return best.hits.kind == AxialKind::kConeSurface ? kLevelCone : kLevelCylinder;
}

bool FewHits::is_ambiguous(const Candidate& best) const {
  constexpr double kOtherSize = 0.05, kOtherAxis = 0.03;
  const double same = best.score + least_lead(best);
  const bool cone = best.hits.kind == AxialKind::kConeSurface;
  return std::ranges::any_of(found_, [&](const Candidate& other) {
    const double larger = 2 * std::fabs(best.surface.offset - other.surface.offset);
    return other.score < same &&
           (cone ? between_axes(best.surface, other.surface) > kOtherAxis : larger > kOtherSize);
  });
}

int FewHits::choose(AxialSurface& surface) {
  if (found_.empty()) return kErrDegenerate;
  const Candidate* best = &best_that_fits();
  if (const Candidate* meant = rough_one_that_was_meant(*best))
    best = meant;
  else if (is_ambiguous(*best))
    return kErrDegenerate;
  // A plane is a surface without end. Where it fits better, so do larger and larger ones.
  if (best->deviation > scatter_.sizes[2] + kRounding) return kErrDegenerate;
  if (is_single_level(scatter_, best->surface)) return kErrDegenerate;
  if (!holds_its_size(best->hits, best->surface)) return kErrDegenerate;
  surface = best->surface;
  return settle(best->hits, surface);
}

}  // namespace qt7
