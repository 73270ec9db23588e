// Puts the points of a drawing into an order in which the probe follows the contours.
#pragma once
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::dxf {

// From each point on to the nearest that is left. The first may stand in the middle of a contour:
// at the first jump over `jump_limit` the chain turns round and goes on from there.
void sort_points(std::vector<Vec3>& points, double jump_limit);

}  // namespace qt7::dxf
