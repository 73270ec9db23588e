// The coordinate system that the arbitrary-axis rule gives to a normal, for the geometry's vectors.
#pragma once
#include "qt7/geometry/vector_matrix.h"
#include "qt7/plot/language/entity_axes.h"

namespace qt7 {

class EntityFrame {
 public:
  explicit EntityFrame(const Vec3& normal) : axes_(plot::TKdx3_arb_axis(triple(normal))) {}

  Vec3 to_world(const Vec3& own) const { return plot::TKdx3_ecs_to_wcs(triple(own), axes_).data(); }
  Vec3 from_world(const Vec3& world) const {
    return plot::TKdx3_wcs_to_ecs(triple(world), axes_).data();
  }
  // Counter-clockwise around the normal, from the system's x axis.
  Vec3 towards(double angle_rad) const {
    return to_world({std::cos(angle_rad), std::sin(angle_rad), 0});
  }
  Vec3 normal() const { return axes_.z.data(); }  // of length 1

 private:
  static plot::Triple triple(const Vec3& v) { return {v[0], v[1], v[2]}; }

  plot::EntityAxes axes_;
};

}  // namespace qt7
