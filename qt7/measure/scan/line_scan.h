// Follows the part's contour in a plane, touch by touch, with steps that adapt to its curvature.
#pragma once
#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

struct LineOrder {
  Vec3 start, towards, end;
  Vec3 probe;  // where it stands: on the side from which the part is touched
  double max_increment = 0, min_increment = 0;
};

// Prepares a scan parallel to the plane, through the start. Nothing moves.
[[nodiscard]] int setupline(const LineOrder& order, const FeatureRec& plane);
// Takes the points that are still missing; so after a failure it resumes.
[[nodiscard]] int doline();

}  // namespace qt7
