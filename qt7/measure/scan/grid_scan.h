// Covers a four-sided area with lines in alternating directions, following its height.
#pragma once
#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

struct GridOrder {
  Vec3 p1, p2, p3, p4;  // around the area; the lines run like p1 to p2
  Vec3 probe;           // where it stands: on the side from which the part is touched
  double ls = 0;        // between the points of a line
  double gs = 0;        // between lines
};

// Nothing moves yet. kErrCornerOrder for a twisted area.
[[nodiscard]] int setupgrid(const GridOrder& order);
// Takes the points that are still missing; so after a failure it resumes.
[[nodiscard]] int dogrid();

}  // namespace qt7
