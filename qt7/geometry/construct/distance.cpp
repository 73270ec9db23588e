#include "qt7/geometry/construct/distance.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

struct Ends {
  double p[3], q[3];
};

int foot_on_plane(const double point[3], const FeatureRec& plane, double foot[3]) {
  return proj_pointplane(point, plane.ijk, plane.scn[1], foot);
}

bool crosses(const FeatureRec& axis, const FeatureRec& workplane) {
  return std::fabs(dot(axis.ijk, workplane.ijk)) >= 0.9;
}

// An axis as it appears in the work plane: a point when it crosses the plane, else a line.
int place_in_plane(FeatureRec& axis, const FeatureRec& workplane) {
  if (crosses(axis, workplane)) {
    double place[3];
    const int result = int_lineplane(axis.xyz, axis.ijk, workplane.ijk, place, workplane.scn[1]);
    std::copy_n(place, 3, axis.xyz);
    return result;
  }
  return proj_lineplane(axis.xyz, axis.ijk, workplane.ijk, workplane.scn[1]);
}

int foot_on_axis(const double point[3], const FeatureRec& axis, double foot[3]) {
  return proj_pointline(point, axis.xyz, axis.ijk, foot);
}

// The line where a plane meets the work plane takes the plane's place.
int foot_on_trace(const double point[3], const FeatureRec& plane, const FeatureRec& workplane,
                  double foot[3]) {
  FeatureRec line;
  const int result = int_planeplane(workplane, plane, line);
  return result < 0 ? result : foot_on_axis(point, line, foot);
}

int between_points(bool in_plane, const FeatureRec& f1, const FeatureRec& f2,
                   const FeatureRec& workplane, Ends& ends) {
  std::copy_n(f1.xyz, 3, ends.p);
  std::copy_n(f2.xyz, 3, ends.q);
  if (!in_plane) return kOk;
  const int result = foot_on_plane(f1.xyz, workplane, ends.p);
  return result < 0 ? result : foot_on_plane(f2.xyz, workplane, ends.q);
}

int point_to_axis(bool in_plane, const FeatureRec& point, FeatureRec axis,
                  const FeatureRec& workplane, Ends& ends) {
  std::copy_n(point.xyz, 3, ends.p);
  if (!in_plane) return foot_on_axis(ends.p, axis, ends.q);
  int result = foot_on_plane(point.xyz, workplane, ends.p);
  const bool as_point = crosses(axis, workplane);
  if (result == kOk) result = place_in_plane(axis, workplane);
  if (result < 0) return result;
  if (!as_point) return foot_on_axis(ends.p, axis, ends.q);
  std::copy_n(axis.xyz, 3, ends.q);
  return kOk;
}

int between_axes(bool in_plane, FeatureRec f1, FeatureRec f2, const FeatureRec& workplane,
                 Ends& ends) {
  if (!in_plane) {
    std::copy_n(f2.xyz, 3, ends.p);
    return foot_on_axis(ends.p, f1, ends.q);
  }
  const bool point1 = crosses(f1, workplane), point2 = crosses(f2, workplane);
  int result = place_in_plane(f1, workplane);
  if (result == kOk) result = place_in_plane(f2, workplane);
  if (result < 0) return result;
  if (point1 && point2) {
    std::copy_n(f1.xyz, 3, ends.p);
    std::copy_n(f2.xyz, 3, ends.q);
    return kOk;
  }
  const FeatureRec& from = point1 ? f1 : f2;
  std::copy_n(from.xyz, 3, ends.p);
  return foot_on_axis(ends.p, point1 ? f2 : f1, ends.q);
}

int to_plane(bool in_plane, const FeatureRec& from, const FeatureRec& plane,
             const FeatureRec& workplane, Ends& ends) {
  std::copy_n(from.xyz, 3, ends.p);
  if (!in_plane) return foot_on_plane(ends.p, plane, ends.q);
  int result;
  if (dist_check(from.id) == kLikeAxis) {
    FeatureRec axis = from;
    result = place_in_plane(axis, workplane);
    std::copy_n(axis.xyz, 3, ends.p);
  } else {
    result = foot_on_plane(from.xyz, workplane, ends.p);
  }
  return result < 0 ? result : foot_on_trace(ends.p, plane, workplane, ends.q);
}

bool needs_compensation(const FeatureRec& feature) {
  return feature.id == kPoint && feature.scn[0] > 0;
}

// Moves the end that is a ball centre to the surface which the ball touched.
int compensate_end(const FeatureRec& feature, const Vec3& along, double diameter, double end[3]) {
  const Vec3 outward = dot(along, feature.ijk) >= 0 ? -along : along;
  return tip_UseVCpt(static_cast<int32_t>(feature.scn[0]), static_cast<int>(feature.scn[2]),
                     feature.scn[1], outward.v, end, diameter);
}

int gauge_on_cone(double gauge_diameter, const FeatureRec& plane, const FeatureRec& cone,
                  FeatureRec& out) {
  const double half_angle = cone.scn[2] / 2, s = 2 * std::sin(half_angle);
  if (!(std::fabs(s) > D_EN08)) return kErrDegenerate;
  const double from_apex = gauge_diameter * std::cos(half_angle) / s;
  const Vec3 place = Vec3(cone.xyz) - from_apex * Vec3(cone.ijk);
  double foot[3];
  const int result = foot_on_plane(place.v, plane, foot);
  place.copy_to(out.xyz);
  out.scn[1] = dist_3d(place.v, foot);
  return result;
}

int gauge_on_ball(double gauge_diameter, const FeatureRec& plane, const FeatureRec& ball,
                  FeatureRec& out) {
  if (kind_of(ball) != kSphere) return kErrFeatureKind;
  if (!(gauge_diameter > 0 && gauge_diameter <= ball.scn[1])) return kErrDegenerate;
  const double squares = ball.scn[0] * ball.scn[0] - gauge_diameter * gauge_diameter / 4;
  const Vec3 up = std::sqrt(std::max(squares, 0.0)) * Vec3(plane.ijk);
  double foot[3];
  if (const int result = foot_on_plane(ball.xyz, plane, foot); result < 0) return result;
  const Vec3 above = Vec3(ball.xyz) + up, below = Vec3(ball.xyz) - up;
  const bool above_is_nearer = dist_3d(above.v, foot) < dist_3d(below.v, foot);
  (above_is_nearer ? above : below).copy_to(out.xyz);
  out.scn[1] = dist_3d(out.xyz, foot);
  return kOk;
}

// Where a length along two axes ends: at its plane, and as far from it as it is long, on the side
// where the feature lies.
struct LengthEnds {
  double face, depth;
};

LengthEnds ends_of_length(double length, double face, const Vec3& normal, const FeatureRec& first,
                          const FeatureRec& second, const AlignRec& alignment) {
  constexpr double kOnThePlane = 0.1;  // hits on both sides of it tell none
  const bool second_is_measured = first.pts == 0 && second.pts != 0;
  for (const FeatureRec* feature : {second_is_measured ? &second : &first, &first, &second}) {
    Vec3 place;
    a_mach2part(feature->xyz, true, alignment, place.v);
    const double height = dot(place, normal) - face;
    if (std::fabs(height) > kOnThePlane) return {face, face + std::copysign(length, height)};
  }
  return {face, face + length};
}

}  // namespace

double dist_3d(const double a[3], const double b[3]) { return length(Vec3(a) - Vec3(b)); }

int dist_check(int32_t id) {
  switch (id & kKindBits) {
    case kPoint:
    case kSphere:
    case kCircle:
    case kSlot:
    case kOldSlot:
      return kLikePoint;
    case kLine:
    case kCylinder:
    case kCone:
      return kLikeAxis;
    case kPlane:
      return kLikePlane;
    default:
      return kNoDistance;
  }
}

void dist_remapfeat(FeatureRec& feature) {
  if (feature.id != kClosestApproach) return;
  SetProbeCompInfo(feature, -1, 0, 1, feature.scn[2]);
  std::fill_n(feature.ijk, 3, 0.0);
  feature.id = kPoint;
}

int dist_calc(double probe_diameter, bool in_plane, const FeatureRec& first,
              const FeatureRec& second, const FeatureRec& workplane, FeatureRec& out) {
  FeatureRec f1 = first, f2 = second;
  dist_remapfeat(f1);
  dist_remapfeat(f2);
  const int class1 = dist_check(f1.id), class2 = dist_check(f2.id);
  const bool in_order = class1 <= class2;
  const FeatureRec &low = in_order ? f1 : f2, &high = in_order ? f2 : f1;
  Ends ends = {};
  int result, error;
  switch (class1 * class2) {
    case 4:
      result = between_points(in_plane, f1, f2, workplane, ends);
      error = kErrDistancePoints;
      break;
    case 6:
      result = point_to_axis(in_plane, low, high, workplane, ends);
      error = kErrDistancePointAxis;
      break;
    case 9:
      result = between_axes(in_plane, f1, f2, workplane, ends);
      error = kErrDistanceAxes;
      break;
    case 10:
      result = to_plane(in_plane, low, high, workplane, ends);
      error = kErrDistancePointPlane;
      break;
    case 15:
      result = to_plane(in_plane, low, high, workplane, ends);
      error = kErrDistanceAxisPlane;
      break;
    case 25:
      result = to_plane(in_plane, f2, f1, workplane, ends);
      error = kErrDistancePlanes;
      break;
    default:
      return kErrBadRequest;
  }
  if (result < 0) return result == kErrDegenerate || result == kErrSystem ? error : result;

  Vec3 along = ends.q;
  if (line_2points(ends.p, along.v) == kOk) {
    if (needs_compensation(low)) result = compensate_end(low, along, probe_diameter, ends.p);
    if (result == kOk && class1 * class2 == 4 && needs_compensation(high))
      result = compensate_end(high, along, probe_diameter, ends.q);
    if (result < 0) return result;
  }
  if (in_plane) out.refplane = workplane.name.view();
  out.id = kDistance;
  out.scn[0] = out.scn[1] = dist_3d(ends.p, ends.q);
  return kOk;
}

int dist_gage(double gauge_diameter, const FeatureRec& plane, const FeatureRec& feature,
              FeatureRec& out) {
  const int result = kind_of(feature) == kCone ? gauge_on_cone(gauge_diameter, plane, feature, out)
                                               : gauge_on_ball(gauge_diameter, plane, feature, out);
  if (result == kErrDegenerate || result == kErrSystem) return kErrGauge;
  if (result < 0) return result;
  out.scn[0] = out.scn[1];
  out.id = kGaugePoint;
  return kOk;
}

int dist_truepos(bool planar, int diameters, bool bonus, double depth, const AlignRec& alignment,
                 const FeatureRec& first, const FeatureRec& second, const FeatureRec& datum_plane,
                 FeatureRec& out) {
  FeatureRec f1 = first, f2 = second;
  dist_remapfeat(f1);
  dist_remapfeat(f2);
  Vec3 a, n, r;
  a_mach2part(f1.xyz, true, alignment, a.v);
  a_mach2part(f2.xyz, true, alignment, n.v);
  a_mach2part(datum_plane.ijk, false, alignment, r.v);
  const int k = largest_component(r);
  const auto to_machine = [&](Vec3 deviation, double out_vector[3]) {
    deviation[k] = 0;
    a_part2mach(deviation.v, true, alignment, out_vector);
  };
  std::fill_n(out.ijk, 3, 0.0);
  if (!planar) {
    Vec3 u1, u2, deep1, deep2;
    a_mach2part(f1.ijk, false, alignment, u1.v);
    a_mach2part(f2.ijk, false, alignment, u2.v);
    const Vec3 from1 = a, from2 = n;
    Vec3 on_plane;
    a_mach2part(datum_plane.xyz, true, alignment, on_plane.v);
    const LengthEnds ends = ends_of_length(depth, dot(on_plane, r), r, f1, f2, alignment);
    int result = int_lineplane(from1.v, u1.v, r.v, a.v, ends.face);
    if (result == kOk) result = int_lineplane(from2.v, u2.v, r.v, n.v, ends.face);
    if (result == kOk) result = int_lineplane(from1.v, u1.v, r.v, deep1.v, ends.depth);
    if (result == kOk) result = int_lineplane(from2.v, u2.v, r.v, deep2.v, ends.depth);
    if (result < 0) return result;
    out.scn[2] = depth;
    to_machine(deep2 - deep1, out.ijk);  // either may lean
  }
  to_machine(n - a, out.xyz);
  const bool size1 = diameters == 2 || diameters == 3, size2 = diameters == 1 || diameters == 3;
  out.scn[1] = size1 ? f1.scn[1] : 0;
  out.scn[0] = size2 ? f2.scn[1] : 0;
  out.dmean = k + (size1 ? 4 : 0) + (size2 ? 8 : 0) + (planar ? 0 : 16) +
              (f1.id & kOutside ? 32 : 0) + (f2.id & kOutside ? 64 : 0) + (bonus ? 128 : 0);
  out.id = planar ? kTruePositionInPlane : kTruePositionAtDepth;

  lprintf(trace::kMath, "\ndist_truepos\n");
  const auto show = [](const char* label, const double v[3]) {
    lprintf(trace::kMath, "%s%lf %lf %lf\n", label, v[0], v[1], v[2]);
  };
  show("first : xyz = ", f1.xyz);
  show("      : ijk = ", f1.ijk);
  show("second: xyz = ", f2.xyz);
  show("      : ijk = ", f2.ijk);
  show("third : xyz = ", datum_plane.xyz);
  show("      : ijk = ", datum_plane.ijk);
  show("result: xyz = ", out.xyz);
  show("      : ijk = ", out.ijk);
  show("      : scl = ", out.scn);
  lprintf(trace::kMath, "         mean= %lf; id = %d\n\n", out.dmean, out.id);
  return kOk;
}

}  // namespace qt7
