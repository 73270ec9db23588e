// The controller refuses an arc whose ends don't lie equally far from its centre, as they may not
// once all three are corrected for the machine's errors.
#pragma once
#include "qt7/geometry/vector_matrix.h"

namespace qt7::own {

// Moves the centre onto the chord's perpendicular bisector. kErrDegenerate where the three points
// span no plane.
[[nodiscard]] int adjust_center(const Vec3& start, const Vec3& end, const double counts_per_mm[3],
                                Vec3& centre);

}  // namespace qt7::own
