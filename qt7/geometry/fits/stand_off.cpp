#include "qt7/geometry/fits/stand_off.h"

#include <algorithm>

#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {

int possible_stand_offs(std::span<const SetPoint> hits, std::vector<StandOff>& sides) {
  constexpr double kSameBall = 1e-6;
  sides.resize(1);
  const auto same_tip = [&](const SetPoint& hit) {
    return hit.tip_address == hits[0].tip_address &&
           hit.diameter_selector == hits[0].diameter_selector;
  };
  if (std::ranges::all_of(hits, same_tip) || !first_compensable(hits)) return kOk;
  StandOff outside = {1}, inside = {-1};
  double first = 0;
  for (size_t i = 0; i < hits.size(); ++i) {
    double diameter;
    if (const int result = tip_diameter_of(hits[i], diameter); result < 0) return result;
    if (i == 0) first = diameter;
    outside.further[i] = (diameter - first) / 2;
    inside.further[i] = -outside.further[i];
  }
  if (std::ranges::all_of(outside.further, [](double d) { return std::fabs(d) < kSameBall; }))
    return kOk;
  sides = {outside, inside};
  return kOk;
}

std::vector<SetPoint> at_equal_distance(std::span<const SetPoint> hits, const StandOff& outside,
                                        const Vec3& normal) {
  std::vector<SetPoint> moved(hits.begin(), hits.end());
  for (size_t i = 0; i < moved.size(); ++i)
    (Vec3(hits[i].xyz) - outside.further[i] * normal).copy_to(moved[i].xyz);
  return moved;
}

}  // namespace qt7
