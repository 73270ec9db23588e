// Single hits of a feature: taken by the operator, or under computer control at a nominal point.
// And points that are entered or read instead of measured.
#pragma once
#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

// The operator takes as many hits for the command.
[[nodiscard]] int DoMANUALs(const Co& co, int hits);

// MEASURE: 0 to 2 the point, 3 to 5 the probing direction, 6 the probe diameter that the point is
// given for; 0: a point of the surface.
[[nodiscard]] int take_hit(Co& co);

// Where the current tip's ball touches what a ball of that diameter touches from this centre.
Vec3 centre_of_our_ball(const Vec3& centre, const Vec3& direction, double diameter);

void register_manual_handlers();

}  // namespace qt7
