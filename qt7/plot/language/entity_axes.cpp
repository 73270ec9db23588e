#include "qt7/plot/language/entity_axes.h"

#include <cmath>

namespace qt7::plot {
namespace {

constexpr double kNoLength = 1e-12;
constexpr double kNearlyUpright = 1.0 / 64;

double dot(const Triple& a, const Triple& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

Triple unit(const Triple& v) {
  const double length = std::hypot(v[0], v[1], v[2]);
  return {v[0] / length, v[1] / length, v[2] / length};
}

}  // namespace

Triple TKc3v_cross(const Triple& a, const Triple& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

EntityAxes TKdx3_arb_axis(Triple normal) {
  const bool has_length =
      std::abs(normal[0]) + std::abs(normal[1]) + std::abs(normal[2]) >= kNoLength;
  normal = has_length ? unit(normal) : Triple{0, 0, 1};
  const bool upright = std::abs(normal[0]) < kNearlyUpright && std::abs(normal[1]) < kNearlyUpright;
  const Triple x = unit(TKc3v_cross(upright ? Triple{0, 1, 0} : Triple{0, 0, 1}, normal));
  return {x, TKc3v_cross(normal, x), normal};
}

Triple TKdx3_ecs_to_wcs(const Triple& entity_point, const EntityAxes& axes) {
  Triple world;
  for (int n = 0; n < 3; ++n) world[n] = dot(entity_point, {axes.x[n], axes.y[n], axes.z[n]});
  return world;
}

Triple TKdx3_wcs_to_ecs(const Triple& world_point, const EntityAxes& axes) {
  return {dot(world_point, axes.x), dot(world_point, axes.y), dot(world_point, axes.z)};
}

}  // namespace qt7::plot
