#include "qt7/geometry/construct/intersection.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/distance.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

bool is_axis(const FeatureRec& feature) {
  const int kind = kind_of(feature);
  return kind == kLine || kind == kCylinder || kind == kCone;
}

bool parallel(const FeatureRec& a, const FeatureRec& b) {
  return std::fabs(std::fabs(dot(a.ijk, b.ijk)) - 1) < D_EN06;
}

int sint_lineplane(const FeatureRec& line, const FeatureRec& plane, FeatureRec& out) {
  if (int_lineplane(line.xyz, line.ijk, plane.ijk, out.xyz, plane.scn[1]) < 0) return kErrLinePlane;
  out.id = kPoint;
  return kOk;
}

void sint_refplane(const FeatureRec& circle, FeatureRec& plane) {
  plane = {};
  plane.id = kPlane;
  std::copy_n(circle.xyz, 3, plane.xyz);
  std::copy_n(circle.ijk, 3, plane.ijk);
  plane.scn[0] = plane.scn[1] = dot(circle.xyz, circle.ijk);
}

int sint_linecircle(const FeatureRec& line, const FeatureRec& circle, FeatureRec& out) {
  FeatureRec plane;
  sint_refplane(circle, plane);
  Vec3 place = line.xyz, direction = line.ijk;
  double foot[3];
  if (proj_lineplane(place.v, direction.v, plane.ijk, plane.scn[1]) < 0 ||
      proj_pointline(circle.xyz, place.v, direction.v, foot) < 0)
    return kErrLineCircle;
  const double radius = circle.scn[1] / 2, distance = dist_3d(circle.xyz, foot);
  const double outside = distance - radius;
  if (outside > D_LINECIRCLE_EPS) {
    msg("sint_linecircle(%s, %s) temp = %.10lf\n", line.name.str().c_str(),
        circle.name.str().c_str(), outside);
    return kErrLineCircle;
  }
  const bool touches = std::fabs(outside) < D_LINECIRCLE_EPS;
  const double half_chord = touches ? 0 : std::sqrt(radius * radius - distance * distance);
  (Vec3(foot) + half_chord * direction).copy_to(out.xyz);
  out.id = kPoint;
  return kOk;
}

int sint_circleplane(const FeatureRec& circle, const FeatureRec& plane, FeatureRec& out) {
  FeatureRec own_plane, line;
  sint_refplane(circle, own_plane);
  if (int_planeplane(own_plane, plane, line) < 0 || sint_linecircle(line, circle, out) < 0)
    return kErrCirclePlane;
  return kOk;
}

int sint_circlecircle(const FeatureRec& first, const FeatureRec& second, FeatureRec& out) {
  FeatureRec plane;
  sint_refplane(first, plane);
  double centre2[3];
  if (std::equal(first.xyz, first.xyz + 3, second.xyz) ||
      proj_pointplane(second.xyz, plane.ijk, plane.scn[1], centre2) < 0)
    return kErrCircles;
  constexpr double kTouching = 1e-6;  // sums of sizes and places are seldom equal to the last digit
  const double r1 = first.scn[0], r2 = second.scn[0];
  const double distance = dist_3d(first.xyz, centre2);
  if (distance > r1 + r2 + kTouching || distance < std::fabs(r1 - r2) - kTouching) {
    lprintf(trace::kMath, "int_lineplane ERROR 1\n");
    return kErrCircles;
  }
  const Vec3 between = Vec3(centre2) - Vec3(first.xyz);
  double frame[3][3];
  if (m_2vrotmat(between.v, first.ijk, frame) < 0) {
    lprintf(trace::kMath, "int_lineplane ERROR 3 m_2vrotmat\n");
    return kErrCircles;
  }
  // Where the outlines only touch, the square can be a little below 0.
  const double x = (distance * distance + r1 * r1 - r2 * r2) / (2 * distance);
  const double y = std::sqrt(std::max(r1 * r1 - x * x, 0.0));
  (Vec3(first.xyz) + spin(frame, {x, y, 0})).copy_to(out.xyz);
  out.id = kPoint;
  return kOk;
}

enum LinesWanted { kPointOfLines, kAxes };

int sint_lineline(const FeatureRec& a, const FeatureRec& b, LinesWanted wanted, FeatureRec& out) {
  const int error = wanted == kAxes ? kErrAxesParallel : kErrLinesMeet;
  const Vec3 u = a.ijk, v = b.ijk, n = cross(u, v), between = Vec3(b.xyz) - Vec3(a.xyz);
  const double squares = dot(n, n);
  if (parallel(a, b) || !(squares > 0)) return error;
  const Vec3 on_a = Vec3(a.xyz) + dot(cross(between, v), n) / squares * u;
  const Vec3 on_b = Vec3(b.xyz) + dot(cross(between, u), n) / squares * v;
  sym_point(on_a.v, on_b.v, out.xyz);
  out.id = kPoint;
  if (wanted == kAxes) {
    const double cosine = dot(u, v);
    out.scn[1] = length(on_b - on_a);
    out.scn[0] = out.scn[1] / 2;
    out.scn[2] = std::fabs(cosine) >= 5e-8
                     ? std::atan(std::sqrt(std::max(1 / (cosine * cosine) - 1, 0.0)))
                     : D_PI2;
    out.id = kClosestApproach;
  }
  return kOk;
}

// A line through the circle's inside, else the point of the line next to the circle's axis.
int line_and_circle(const FeatureRec& line, const FeatureRec& circle, FeatureRec& out) {
  if (sint_linecircle(line, circle, out) == kOk) return kOk;
  FeatureRec near;
  if (const int result = sint_lineline(line, circle, kPointOfLines, near); result < 0)
    return result;
  const int result = proj_pointline(near.xyz, line.xyz, line.ijk, out.xyz);
  if (result == kOk) out.id = kPoint;
  return result;
}

int plane_and_sphere(const FeatureRec& plane, const FeatureRec& sphere, FeatureRec& circle) {
  double foot[3];
  if (proj_pointplane(sphere.xyz, plane.ijk, plane.scn[1], foot) < 0) return kErrPlaneSphere;
  const double height = dist_3d(foot, sphere.xyz), radius = sphere.scn[0];
  if (radius - height < D_PLANESPHERE_EPS) return kErrPlaneSphere;
  std::copy_n(foot, 3, circle.xyz);
  std::copy_n(plane.ijk, 3, circle.ijk);
  circle.scn[0] = std::sqrt(radius * radius - height * height);
  circle.scn[1] = 2 * circle.scn[0];
  return kOk;
}

int plane_and_cylinder(const FeatureRec& plane, const FeatureRec& cylinder, FeatureRec& circle) {
  double centre[3];
  if (int_lineplane(cylinder.xyz, cylinder.ijk, plane.ijk, centre, plane.scn[1]) < 0)
    return kErrPlaneCylinder;
  std::copy_n(centre, 3, circle.xyz);
  std::copy_n(cylinder.ijk, 3, circle.ijk);
  std::copy_n(cylinder.scn, 3, circle.scn);
  return kOk;
}

int plane_and_cone(const FeatureRec& plane, const FeatureRec& cone, FeatureRec& circle) {
  double centre[3];
  if (int_lineplane(cone.xyz, cone.ijk, plane.ijk, centre, plane.scn[1]) < 0) return kErrPlaneCone;
  Vec3 from_apex = centre;
  if (line_2points(cone.xyz, from_apex.v) < 0 || dot(from_apex, cone.ijk) > 0.9)
    return kErrPlaneCone;
  std::copy_n(centre, 3, circle.xyz);
  std::copy_n(cone.ijk, 3, circle.ijk);
  circle.scn[0] = dist_3d(centre, cone.xyz) * std::tan(cone.scn[2] / 2);
  circle.scn[1] = 2 * circle.scn[0];
  circle.scn[2] = 0;
  return kOk;
}

}  // namespace

int int_lineplane(const double point[3], const double direction[3], const double n[3],
                  double out[3], double d) {
  lprintf(trace::kMath, "<< int_lineplane\n");
  const double slope = dot(n, direction);
  int result = kOk;
  if (std::fabs(slope) > D_LINEPLANE_EPS) {
    const double t = (d - dot(n, point)) / slope;
    (Vec3(point) + t * Vec3(direction)).copy_to(out);
  } else {
    std::fill_n(out, 3, 0.0);
    result = kErrLinePlane;
  }
  lprintf(trace::kMath, ">> int_lineplane: RetVal = %d\n", result);
  return result;
}

int int_planeplane(const FeatureRec& a, const FeatureRec& b, FeatureRec& line) {
  lprintf(trace::kMath, "<< int_planeplane\n");
  const Vec3 na = a.ijk, nb = b.ijk;
  const double da = a.scn[1], db = b.scn[1], c = dot(na, nb);
  Vec3 direction = cross(na, nb), place;
  int result = kOk;
  if (std::fabs(std::fabs(c) - 1) < D_PLANEPLANE_EPS) {
    lprintf(trace::kMath, "NAUGHT: error in int_lineplane\n");
    result = kErrPlanes;
  } else if (normalise(direction) < 0) {
    lprintf(trace::kMath, "final normalization: error in m_normvect\n");
    result = kErrPlanes;
  } else {
    // The point of the line next to the origin.
    place = 1 / (1 - c * c) * ((da - c * db) * na + (db - c * da) * nb);
    line.id = kLine;
  }
  if (result < 0) direction = {};
  place.copy_to(line.xyz);
  direction.copy_to(line.ijk);
  lprintf(trace::kMath, ">> int_planeplane: RetVal = %d\n", result);
  return result;
}

int int_line(const double point[3], const FeatureRec& a, const FeatureRec& b, FeatureRec& line) {
  double foot[3];
  if (int_planeplane(a, b, line) < 0 || proj_pointline(point, line.xyz, line.ijk, foot) < 0)
    return kErrPlanes;
  std::copy_n(foot, 3, line.xyz);
  return kOk;
}

int int_point(const FeatureRec& a, const FeatureRec& b, FeatureRec& point) {
  const bool circle_a = kind_of(a) == kCircle, circle_b = kind_of(b) == kCircle;
  const bool plane_a = kind_of(a) == kPlane, plane_b = kind_of(b) == kPlane;
  if (is_axis(a)) {
    if (is_axis(b)) return sint_lineline(a, b, kPointOfLines, point);
    if (circle_b) return line_and_circle(a, b, point);
    if (plane_b) return sint_lineplane(a, b, point);
  } else if (circle_a) {
    if (is_axis(b)) return line_and_circle(b, a, point);
    if (circle_b) return sint_circlecircle(a, b, point);
    if (plane_b) return sint_circleplane(a, b, point);
  } else if (plane_a) {
    if (is_axis(b)) return sint_lineplane(b, a, point);
    if (circle_b) return sint_circleplane(b, a, point);
  }
  return kErrFeatureKind;
}

int int_circle(const FeatureRec& plane, const FeatureRec& solid, FeatureRec& circle) {
  if (kind_of(plane) != kPlane) return kErrFeatureKind;
  int result = kErrFeatureKind;
  if (kind_of(solid) == kSphere) result = plane_and_sphere(plane, solid, circle);
  if (kind_of(solid) == kCylinder) result = plane_and_cylinder(plane, solid, circle);
  if (kind_of(solid) == kCone) result = plane_and_cone(plane, solid, circle);
  if (result == kOk) circle.id = kCircle;
  return result;
}

int int_cylinder(const FeatureRec& a, const FeatureRec& b, FeatureRec& out) {
  return sint_lineline(a, b, kAxes, out);
}

double t_acos(double x) {
  if (std::fabs(x) < D_EN09) return D_PI2;
  return std::fabs(x) < 1 ? std::acos(x) : 0;
}

double t_angle(const double a[3], const double b[3]) {
  Vec3 u = a, v = b;
  if (normalise(u) < 0 || normalise(v) < 0) return 0;
  const double c = dot(u, v);
  if (std::fabs(c) < D_EN06) return D_PI2;
  if (std::fabs(c) >= 1) return 0;
  return std::atan(std::sqrt(1 - c * c) / c);
}

int t_angle_between(const FeatureRec& first, const FeatureRec& second, FeatureRec& out) {
  FeatureRec a = first, b = second;
  const bool planes_a = kind_of(a) == kPlane, planes_b = kind_of(b) == kPlane;
  double angle;
  if (planes_a == planes_b) {
    angle = t_angle(a.ijk, b.ijk);
    if (angle < 0) angle += D_PI;
    // Exactly opposite directions, like nearly opposite ones.
    if (angle == 0 && dot(a.ijk, b.ijk) < 0) angle = D_PI;
  } else {
    const FeatureRec& line = planes_a ? b : a;
    FeatureRec& plane = planes_a ? a : b;
    if (std::fabs(dot(line.ijk, plane.ijk)) == 1) {
      angle = D_PI2;
    } else {
      FeatureRec projected = line;
      if (proj_lineplane(projected.xyz, projected.ijk, plane.ijk, plane.scn[1]) == kOk) {
        angle = t_angle(line.ijk, projected.ijk);
        plane = projected;
      } else {
        // So near to the normal that nothing is left to project.
        const double along = std::fabs(dot(line.ijk, plane.ijk));
        if (!(along > 0.5)) return kErrAngle;
        angle = std::atan2(along, length(cross(line.ijk, plane.ijk)));
      }
    }
  }
  out.scn[2] = angle;
  out.id = kAngleOnly;
  Vec3 part_origin;
  a_part2mach(part_origin.v, true, cv()->part_alignment, part_origin.v);
  const int meet = planes_a && planes_b ? int_line(part_origin.v, a, b, out) : int_point(a, b, out);
  out.scn[2] = angle;
  out.id = meet < 0 ? kAngleOnly : kAngleAndPlace;
  return kOk;
}

int perp_line(const FeatureRec& point, const FeatureRec& feature, FeatureRec& line) {
  const bool along_line = (feature.id & kLine) == kLine;
  double foot[3];
  int result = along_line ? proj_pointline(point.xyz, feature.xyz, feature.ijk, foot)
                          : proj_pointplane(point.xyz, feature.ijk, feature.scn[1], foot);
  Vec3 direction = Vec3(point.xyz) - Vec3(foot);
  if (result == kOk) result = normalise(direction);
  line.id = kLine;
  if (result == kOk) {
    std::copy_n(foot, 3, line.xyz);
    direction.copy_to(line.ijk);
    return kOk;
  }
  if (along_line) return kErrPointOnLine;
  if (!(length(feature.ijk) > 0)) return kErrFeatureKind;
  std::copy_n(point.xyz, 3, line.xyz);
  std::copy_n(feature.ijk, 3, line.ijk);
  return kOk;
}

int perp_plane(const FeatureRec& feature, const FeatureRec& other, FeatureRec& plane) {
  Vec3 normal = feature.ijk, place = other.xyz;
  double d = dot(place, normal);
  if (kind_of(other) == kPlane) {
    normal = cross(feature.ijk, other.ijk);
    if (normalise(normal) < 0) return kErrPerpendicular;
    d = dot(normal, feature.xyz);
    if (const int result = proj_pointplane(feature.xyz, normal.v, d, place.v); result < 0)
      return result;
  }
  place.copy_to(plane.xyz);
  normal.copy_to(plane.ijk);
  plane.scn[0] = plane.scn[1] = d;
  plane.id = kPlane;
  return kOk;
}

}  // namespace qt7
