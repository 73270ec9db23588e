#include "sim/machine/part/part.h"

#include <algorithm>
#include <utility>

namespace qt7::sim {

Nearest Part::body(const Vec3& point) const {
  Nearest result = stock_.empty() ? Nearest{} : Nearest{-kFar, {}};
  for (const Solid& plane : stock_) result = both(result, plane.nearest(point));
  for (const Step& step : steps_) {
    if (step.solid.surely_beyond(point, result.distance)) continue;
    const Nearest solid = step.solid.nearest(point);
    result = step.cut_as_given ? both(result, inverted(solid)) : either(result, solid);
  }
  return result;
}

Nearest Part::nearest(const Vec3& point) const {
  Nearest result = body(point);
  for (const Solid& solid : uncut_) result = either(result, solid.nearest(point));
  return result;
}

void Part::add_plane(Solid plane) {
  stock_.push_back(std::move(plane));
  for (const Step& step : std::exchange(steps_, {}))
    step.cut_as_given ? cut(*step.cut_as_given) : join(step.solid);
}

// A cut that ends flush with the part would leave a skin without thickness, which a ball would
// touch. So its faces are pushed out as far as there is nothing to cut.
void Part::cut(const Solid& given) {
  Solid solid = given;
  for (int axis = 0; axis < 3; ++axis) {
    if (solid.low[axis] > -kFar) solid.low[axis] -= air_before(solid, axis, -1);
    if (solid.high[axis] < kFar) solid.high[axis] += air_before(solid, axis, 1);
  }
  steps_.push_back({std::move(solid), given});
}

double Part::air_before(const Solid& cut, int axis, int side) const {
  constexpr double kEnough = 20, kStep = 0.5;
  constexpr double kSkin = 0.1;  // form errors don't close a cut
  constexpr int kSamples = 7;
  const auto sample = [&cut](int across, int number) {
    const double low = cut.low[across] > -kFar ? cut.low[across] : -cut.reach;
    const double high = cut.high[across] < kFar ? cut.high[across] : cut.reach;
    return low + kSkin + (high - low - 2 * kSkin) * number / (kSamples - 1);
  };
  double air = kEnough;
  for (int i = 0; i < kSamples * kSamples; ++i) {
    Vec3 on_face = side < 0 ? cut.low : cut.high, outward;
    outward[axis] = side;
    on_face[(axis + 1) % 3] = sample((axis + 1) % 3, i / kSamples);
    on_face[(axis + 2) % 3] = sample((axis + 2) % 3, i % kSamples);
    if (cut.surface && cut.surface(on_face).distance > 0) continue;
    for (double way = kSkin; way < air;) {
      const double free = body(cut.origin + cut.outer_direction(on_face + way * outward)).distance;
      if (free < 0) air = std::max(way - kStep, 0.);
      way += std::max(free, kStep);
    }
  }
  return air;
}

}  // namespace qt7::sim
