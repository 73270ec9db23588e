// Hits of one feature that were taken with balls of different size lie at different distances from
// its surface, already in the first fit.
#pragma once
#include <array>
#include <span>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

struct StandOff {
  int side = 0;                               // 1 touched from outside, -1 from inside; 0 no matter
  std::array<double, kMaxHits> further = {};  // than the first hit's centre, outwards
};

// One for each side that the hits may have been taken from; a single one of zeros for equal balls.
[[nodiscard]] int possible_stand_offs(std::span<const SetPoint> hits, std::vector<StandOff>& sides);

// The hits moved along the outward normal of a flat surface until all stand as far off as the
// first.
std::vector<SetPoint> at_equal_distance(std::span<const SetPoint> hits, const StandOff& outside,
                                        const Vec3& normal);

}  // namespace qt7
