#include "iges/geometry.h"

namespace qt7::iges {
namespace {

// A point of a circular arc's plane, whose height is the first parameter.
Vec3 in_plane(const IgesEntity& arc, std::size_t first) {
  return {arc.real(first), arc.real(first + 1), arc.real(0)};
}
enum ArcParameter { kCentre = 1, kStart = 3, kEnd = 5 };

}  // namespace

Vec3 vector_at(const IgesEntity& entity, std::size_t first) {
  return {entity.real(first), entity.real(first + 1), entity.real(first + 2)};
}

Vec3 unit(const Vec3& v) {
  const double size = std::hypot(v[0], v[1], v[2]);
  return size > 0 ? Vec3(v[0] / size, v[1] / size, v[2] / size) : v;
}

Placement Placement::followed_by(const Placement& next) const {
  Placement both;
  m_matmult(next.tform, tform, both.tform);
  both.trans = next.RotTrans(trans);
  return both;
}

Placement placement_of_matrix(const IgesEntity& matrix) {
  Placement placement;
  for (int row = 0; row < 3; ++row) {
    const auto first = static_cast<std::size_t>(4 * row);
    vector_at(matrix, first).copy_to(placement.tform[row]);
    placement.trans[row] = matrix.real(first + 3);
  }
  return placement;
}

Arc::Arc(const Vec3& its_centre, double its_radius, const Vec3& its_normal)
    : frame(unit(its_normal)), centre(its_centre), radius(its_radius) {}

// The normal comes from the turned axes, so that a mirrored arc still runs from start to end.
Arc::Arc(const IgesEntity& arc, const Placement& placement)
    : Arc(placement.RotTrans(in_plane(arc, kCentre)),
          length(in_plane(arc, kStart) - in_plane(arc, kCentre)),
          cross(placement.turn({1, 0, 0}), placement.turn({0, 1, 0}))) {
  const auto angle_of = [&](ArcParameter end) {
    const Vec3 d = frame.from_world(placement.turn(in_plane(arc, end) - in_plane(arc, kCentre)));
    return std::atan2(d[1] + 0.0, d[0] + 0.0);  // -0 would turn 180 degrees into -180
  };
  start_rad = angle_of(kStart);
  end_rad = angle_of(kEnd);
}

double Arc::sweep_rad() const {
  const double sweep = end_rad - start_rad;
  return sweep < 0 ? sweep + D_2PI : sweep;
}

}  // namespace qt7::iges
