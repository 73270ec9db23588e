#include "qt7/geometry/construct/projection.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/fits/feature_fits.h"

namespace qt7 {

int proj_pointline(const double point[3], const double line_point[3], const double direction[3],
                   double foot[3]) {
  lprintf(trace::kMath, "<< proj_pointline\n");
  const Vec3 u = direction;
  const double size = length(u);
  int result = kOk;
  if (size > D_EN08) {
    const double t = dot(Vec3(point) - Vec3(line_point), u) / size;
    (Vec3(line_point) + t * u).copy_to(foot);
  } else {
    std::fill_n(foot, 3, 0.0);
    result = kErrLineDirection;
  }
  lprintf(trace::kMath, ">> proj_pointline: RetVal = %d\n", result);
  return result;
}

int proj_pointplane(const double point[3], const double n[3], double d, double foot[3]) {
  lprintf(trace::kMath, "<< proj_pointplane\n");
  const Vec3 normal = n;
  const double size = length(normal);
  int result = kOk;
  if (size > D_EN06) {
    const double height = dot(point, normal) / size - d;
    (Vec3(point) - height * normal).copy_to(foot);
  } else {
    std::fill_n(foot, 3, 0.0);
    result = kErrPlaneNormal;
  }
  lprintf(trace::kMath, ">> proj_pointplane: RetVal = %d\n", result);
  return result;
}

int proj_lineplane(double line_point[3], double direction[3], const double n[3], double d) {
  lprintf(trace::kMath, "<< proj_lineplane\n");
  const Vec3 second = Vec3(line_point) + Vec3(direction);
  double foot[3], second_foot[3];
  int result = kErrProjectLine;
  if (proj_pointplane(line_point, n, d, foot) == kOk &&
      proj_pointplane(second.v, n, d, second_foot) == kOk) {
    Vec3 along = Vec3(second_foot) - Vec3(foot);
    if (normalise(along) == kOk) {
      std::copy_n(foot, 3, line_point);
      along.copy_to(direction);
      result = kOk;
    }
  }
  if (result < 0) {
    std::fill_n(line_point, 3, 0.0);
    std::fill_n(direction, 3, 0.0);
  }
  lprintf(trace::kMath, ">> proj_lineplane: RetVal = %d\n", result);
  return result;
}

int proj_point(const FeatureRec& point, const FeatureRec& target, FeatureRec& out) {
  double foot[3];
  const int result = kind_of(target) == kPlane
                         ? proj_pointplane(point.xyz, target.ijk, target.scn[1], foot)
                         : proj_pointline(point.xyz, target.xyz, target.ijk, foot);
  if (result < 0) return result;
  if (point.id == kPoint) {
    std::copy_n(point.ijk, 3, out.ijk);
    std::copy_n(point.scn, 3, out.scn);
    out.dmean = point.dmean;
  }
  std::copy_n(foot, 3, out.xyz);
  out.id = kPoint;
  return kOk;
}

int proj_line(const FeatureRec& line, const FeatureRec& plane, FeatureRec& out) {
  const Vec3 u = line.ijk, n = plane.ijk;
  if (std::fabs(dot(u, n)) / (length(u) * length(n)) == 1.0) return kErrPerpendicular;
  double place[3], direction[3];
  std::copy_n(line.xyz, 3, place);
  std::copy_n(line.ijk, 3, direction);
  if (const int result = proj_lineplane(place, direction, plane.ijk, plane.scn[1]); result < 0)
    return result;
  std::copy_n(place, 3, out.xyz);
  std::copy_n(direction, 3, out.ijk);
  if (kind_of(line) == kLine) out.form = line.form;
  out.id = kLine;
  return kOk;
}

int proj_circle(const FeatureRec& circle, const FeatureRec& plane, FeatureRec& out) {
  double centre[3];
  const int result = proj_pointplane(circle.xyz, plane.ijk, plane.scn[1], centre);
  out.id = kCircle | (circle.id & kOutside);
  std::copy_n(circle.scn, 2, out.scn);
  std::copy_n(plane.ijk, 3, out.ijk);
  std::copy_n(centre, 3, out.xyz);
  out.form = circle.form;
  return result;
}

int line_2points(const double from[3], double to[3]) {
  const Vec3 between = Vec3(to) - Vec3(from);
  const double size = length(between);
  if (!(size > 0)) {
    std::fill_n(to, 3, 0.0);
    return kErrLineFit;
  }
  ((1 / size) * between).copy_to(to);
  return kOk;
}

}  // namespace qt7
