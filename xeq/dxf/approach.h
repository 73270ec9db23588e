// From where the probe comes to the points of a drawing's curves.
#pragma once
#include <vector>

#include "xeq/dxf/curves.h"

namespace qt7::dxf {

// Turns each direction square to the curve at its point: else the ball would come along the wall,
// and touch it too early. Nearer to a corner than `beside` it leads between both walls. Points
// within `tolerance` of a curve are on it.
void turn_square(const std::vector<Curve>& curves, const std::vector<Vec3>& points,
                 double tolerance, double beside, std::vector<Vec3>& directions);

}  // namespace qt7::dxf
