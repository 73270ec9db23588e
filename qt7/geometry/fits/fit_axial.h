// Surfaces around an axis: the radius stays the same (cylinder) or shrinks along it (cone).
#pragma once
#include <span>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

struct AxialSurface {
  Vec3 place;         // on the axis
  Vec3 axis;          // unit
  double angle = 0;   // half the included angle
  double offset = 0;  // from place to the surface, at right angles to it

  double deviation(const Vec3& point) const;  // positive outside
};

enum class AxialKind { kCylinderSurface, kConeSurface };

// The surface with the least squares of deviations. start: where to begin, or null. A cone's axis
// ends up pointing to its apex. kErrDegenerate or kErrSystem when there is none.
[[nodiscard]] int fit_axial(std::span<const SetPoint> hits, AxialKind kind,
                            const AxialSurface* start, AxialSurface& surface);

}  // namespace qt7
