// The arbitrary-axis rule of the DXF format: the coordinate system that belongs to a normal.
#pragma once
#include <array>

namespace qt7::plot {

using Triple = std::array<double, 3>;

struct EntityAxes {
  Triple x, y, z;  // of length 1; z is the normal
};

Triple TKc3v_cross(const Triple& a, const Triple& b);
EntityAxes TKdx3_arb_axis(Triple normal);  // a normal without length counts as 0, 0, 1
Triple TKdx3_ecs_to_wcs(const Triple& entity_point, const EntityAxes& axes);
Triple TKdx3_wcs_to_ecs(const Triple& world_point, const EntityAxes& axes);

}  // namespace qt7::plot
