// Touches that find where a sheet really lies, before the feature on it is measured.
#pragma once
#include <span>

#include "qt7/measure/patterns/point_pattern.h"

namespace qt7 {

struct SampleCircle {
  int count;
  double radius;
  ArcAngles angles;
  double stud = 0;  // radius of what stands there: the probe must keep to the circle around it
};

// Both make RefFeat the plane that they find; a single sample only tells its height. featalign is
// the nominal surface, which is probed against its Z.
[[nodiscard]] int surf_level(const SampleCircle& circle, double height);  // of the ball's centre
[[nodiscard]] int sample_points(std::span<const Vec3> local, double approach);

// Forgets the hits so far; the next pattern takes that many.
[[nodiscard]] int expect_hits(int count);

}  // namespace qt7
