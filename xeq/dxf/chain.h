// Puts the points of a drawing into an order in which the probe follows the contours.
#pragma once
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::dxf {

// From each point on to the nearest that is left. At the first jump over `jump_limit` the chain's
// end changes places with its first point.
void sort_points(std::vector<Vec3>& points, double jump_limit);

}  // namespace qt7::dxf
