// Surfaces around an axis: the radius stays the same (cylinder) or shrinks along it (cone).
#pragma once
#include <span>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

struct AxialSurface {
  Vec3 place;         // on the axis
  Vec3 axis;          // unit
  double angle = 0;   // half the included angle
  double offset = 0;  // from place to the surface, at right angles to it

  double deviation(const Vec3& point) const;  // positive outside
  Vec3 normal(const Vec3& point) const;       // outwards
  std::vector<Vec3> normals(std::span<const Vec3> points) const;
};

enum class AxialKind { kCylinderSurface, kConeSurface };

// The surface that was touched, moved to the centre of the first hit's ball. A cone's axis ends up
// pointing to its apex. kErrDegenerate or kErrSystem when there is none.
[[nodiscard]] int fit_axial(std::span<const SetPoint> hits, AxialKind kind, AxialSurface& surface);

// The same surface again, after its hits were moved.
[[nodiscard]] int refit_axial(std::span<const SetPoint> hits, AxialKind kind,
                              AxialSurface& surface);

}  // namespace qt7
