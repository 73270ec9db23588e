// The points of a scan that follows the surface within a plane. Places are those of the reference
// point, as if the ball had no size.
#pragma once
#include <vector>

#include "sim/machine/part/scene.h"

namespace qt7::sim {

struct ScanOrder {
  Vec3 plane_normal;
  Vec3 towards;  // tells which way round
  Vec3 end;
  std::optional<Vec3> end_normal;  // where the end is a plane
  double end_tolerance = 0;        // so far beside the surface an end point may lie
  double spacing = 1;              // of the ball's centres
};

struct ScanPoint {
  Vec3 at, normal;
};

struct Scan {
  std::vector<ScanPoint> points;  // the first touch is the first of them
  bool reaches_end = false;
};

// From a pose in which the probe touches. Without a part it goes straight, as over a flat face that
// looks to `away`.
Scan follow_surface(const Scene& scene, const Pose& touching, const Vec3& away,
                    const ScanOrder& order);

}  // namespace qt7::sim
