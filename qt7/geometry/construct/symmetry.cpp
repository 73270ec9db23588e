#include "qt7/geometry/construct/symmetry.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/construct/projection.h"

namespace qt7 {
namespace {

constexpr double kCosineOfOneDegree = 0.999847698;

int parallel_lines(const FeatureRec& first, const FeatureRec& second, CommonPerpendicular& out) {
  double foot[3];
  if (proj_pointline(first.xyz, second.xyz, second.ijk, foot) < 0) std::copy_n(first.xyz, 3, foot);
  const Vec3 between = Vec3(foot) - Vec3(first.xyz);
  std::copy_n(first.xyz, 3, out.point);
  out.distance = length(between);
  out.angle = t_angle(first.ijk, second.ijk);
  return m_normvect(between.v, out.direction);
}

int skew_lines(const FeatureRec& first, const FeatureRec& second, CommonPerpendicular& out) {
  const Vec3 u1 = first.ijk, u2 = second.ijk;
  out.angle = t_angle(u1.v, u2.v);
  Vec3 n = cross(u1, u2);
  int result = normalise(n);
  Vec3 beside1 = cross(u1, n), beside2 = cross(u2, n);
  if (result == kOk) result = normalise(beside1);
  if (result == kOk) result = normalise(beside2);
  FeatureRec a, b;
  if (result == kOk) result = filipl(first.xyz, first.ijk, beside2.v, -dot(beside2, second.xyz), a);
  if (result == kOk)
    result = filipl(second.xyz, second.ijk, beside1.v, -dot(beside1, first.xyz), b);
  if (result < 0) return result;
  Vec3 between = Vec3(b.xyz) - Vec3(a.xyz);
  out.distance = length(between);
  if (normalise(between) < 0) between = n;
  std::copy_n(a.xyz, 3, out.point);
  between.copy_to(out.direction);
  return kOk;
}

struct Plane {
  Vec3 normal;
  double d;
};

int plane_between_planes(const FeatureRec& first, const FeatureRec& second, int mode, Plane& out) {
  const Vec3 na = first.ijk;
  Vec3 nb = second.ijk;
  const bool alike = dot(na, nb) >= 0;
  FeatureRec line;
  const int meet = int_planeplane(first, second, line);
  if (meet == kOk) {
    lprintf(trace::kMath, "%s: int_planeplane OKAY\n", "sym_plane");
    out.normal = na + (alike ? nb : -nb);
    const int result = normalise(out.normal);
    out.d = dot(line.xyz, out.normal);
    return result;
  }
  lprintf(trace::kMath, "%s: int_planeplane = %d\n", "sym_plane", meet);
  // Faces that count as parallel aren't quite: their distances from the origin say little about
  // where they are.
  out.normal = mode == 0 ? na : mode == 1 ? nb : na + (alike ? nb : -nb);
  const int result = normalise(out.normal);
  out.d = dot(0.5 * (Vec3(first.xyz) + Vec3(second.xyz)), out.normal);
  return result;
}

int plane_between_points(const FeatureRec& first, const FeatureRec& second, Plane& out,
                         Vec3& middle) {
  lprintf(trace::kMath, "%s: NOT PLANES\n", "sym_plane");
  middle = 0.5 * (Vec3(first.xyz) + Vec3(second.xyz));
  out.normal = second.xyz;
  const int result = line_2points(middle.v, out.normal.v);
  out.d = dot(middle, out.normal);
  return result;
}

}  // namespace

int fi3dli(const FeatureRec& first, const FeatureRec& second, CommonPerpendicular& out) {
  lprintf(trace::kMath, "enter fi3dli\n");
  const bool parallel = std::fabs(dot(first.ijk, second.ijk)) >= kCosineOfOneDegree;
  const int result = parallel ? parallel_lines(first, second, out) : skew_lines(first, second, out);
  lprintf(trace::kMath, "exit fi3dli: ret = %d\n", result);
  return result;
}

int filipl(const double point[3], const double direction[3], const double n[3], double e,
           FeatureRec& out) {
  lprintf(trace::kMath, "enter filipl\n");
  const double slope = dot(n, direction);
  int result = kOk;
  if (slope == 0) {
    out = {};
    result = kErrLinePlane;
  } else {
    const double t = (dot(n, point) + e) / slope;
    (Vec3(point) - t * Vec3(direction)).copy_to(out.xyz);
    out.id = kPoint;
  }
  lprintf(trace::kMath, "exit filipl:  ret = %d\n", result);
  return result;
}

int sym_line(const FeatureRec& first, const FeatureRec& second, FeatureRec& out) {
  const Vec3 u1 = first.ijk, u2 = second.ijk;
  CommonPerpendicular between;
  int result = fi3dli(first, second, between);
  lprintf(trace::kMath, "sym_line: %d returned from fi3dli\n", result);
  if (result == kOk) {
    (Vec3(between.point) + between.distance / 2 * Vec3(between.direction)).copy_to(out.xyz);
  } else {
    std::copy_n(first.xyz, 3, out.xyz);
    std::copy_n(first.scn, 3, out.scn);
  }
  // Two parallel edges are often touched there and back. Of lines that cross, the directions say
  // which of the two lines between them is meant.
  Vec3 direction = u1 + (dot(u1, u2) <= -kCosineOfOneDegree ? -u2 : u2);
  result = normalise(direction);
  if (result < 0) {
    result = kErrSymmetryLine;
  } else {
    direction.copy_to(out.ijk);
    out.id = kLine;
    out.scn[1] = length(cross(direction, out.xyz));
  }
  lprintf(trace::kMath, "exit sym_line: %d\n", result);
  return result;
}

int sym_plane(const FeatureRec& first, const FeatureRec& second, FeatureRec& out, int mode) {
  Plane plane = {};
  Vec3 place;
  int result;
  if (first.id == kPlane && second.id == kPlane) {
    result = plane_between_planes(first, second, mode, plane);
    double foot1[3] = {}, foot2[3] = {};
    if (result == kOk) result = proj_pointplane(first.xyz, plane.normal.v, plane.d, foot1);
    if (result == kOk) result = proj_pointplane(second.xyz, plane.normal.v, plane.d, foot2);
    sym_point(foot1, foot2, place.v);
  } else {
    result = plane_between_points(first, second, plane, place);
  }
  if (result < 0) return kErrSymmetryPlane;
  place.copy_to(out.xyz);
  plane.normal.copy_to(out.ijk);
  out.scn[0] = out.scn[1] = plane.d;
  out.id = kPlane;
  return kOk;
}

}  // namespace qt7
