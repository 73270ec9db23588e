#include "qt7/geometry/construct/orientation.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/distance.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/fits/fit_common.h"

namespace qt7 {
namespace {

void set_tolerance(FeatureRec& out, double value, double zone) {
  out.id = kDistance;
  out.scn[0] = value;
  out.scn[1] = out.form = zone;
}

struct OrientationPair {
  int code;  // of OrientationCode
  bool feature_is_surface, datum_is_surface;
  bool alike() const { return feature_is_surface == datum_is_surface; }
};

double measured_angle(const OrientationPair& pair, const Vec3& f, const Vec3& d) {
  double angle = t_angle(f.v, d.v);
  if (!pair.alike()) return D_PI2 - std::fabs(angle);
  if (angle < 0) angle += D_PI;
  const Vec3 turn = cross(f, d);
  if (pair.code != kAngularity && turn[largest_component(turn)] < 0) angle = D_2PI - angle;
  return angle;
}

// Whether an angle is told as its supplement. A line has the direction in which it happened to be
// touched, and a drawing shows either angle of two faces; what lies a few degrees beside the
// nominal angle, though, is a fault of the part.
bool is_supplement(double nominal_angle, double angle) {
  constexpr double kFault = 9 * D_PI / 180;
  if (std::fabs(angle - nominal_angle) <= kFault) return false;
  const double off = std::fabs(std::remainder(angle - nominal_angle, D_PI));
  return std::fabs(std::remainder(angle + nominal_angle, D_PI)) < off - D_EN10;
}

// At a right angle to d, to where the places lie widest apart.
Vec3 widest_across(const Vec3& d, std::span<const Vec3> places) {
  const int least = std::fabs(d[0]) < 0.5 ? 0 : std::fabs(d[1]) < 0.5 ? 1 : 2;
  Vec3 axis, widest;
  axis[least] = 1;
  for (const Vec3& a : places)
    for (const Vec3& b : places)
      if (const Vec3 apart = cross(d, cross(b - a, d)); length(apart) > length(widest))
        widest = apart;
  if (length(widest) < D_EN10) widest = cross(d, axis);
  return 1 / length(widest) * widest;
}

// The direction in which the zone of the places is measured: along a surface's normal or across an
// axis, at the nominal angle to the datum.
Vec3 zone_direction(const OrientationPair& pair, double nominal_angle, const Vec3& f, const Vec3& d,
                    std::span<const Vec3> places) {
  double angle = nominal_angle;
  if (!pair.datum_is_surface) angle = pair.feature_is_surface ? D_PI2 - angle : D_PI2 + angle;
  if (std::fabs(std::sin(angle)) < D_EN10) return d;
  const Vec3 m = cross(f, d);
  const double size = length(m);
  // An axis along the datum may leave it to any side, and what lies along it names none.
  const bool any_side = !pair.feature_is_surface && std::fabs(std::cos(angle)) < D_EN10;
  const Vec3 side = any_side || size < D_EN10 ? widest_across(d, places) : 1 / size * cross(m, d);
  const Vec3 along = std::cos(angle) * d, beside = std::sin(angle) * side;
  // An axis and a surface may point to either side of each other.
  const bool mirrored = !pair.alike() && dot(f, d) < 0;
  const bool axis_to_surface = !pair.feature_is_surface && pair.datum_is_surface;
  const bool supplement = is_supplement(nominal_angle, measured_angle(pair, f, d));
  return (mirrored != axis_to_surface) != supplement ? along + beside : along - beside;
}

}  // namespace

bool form_check(int32_t id, bool surface) {
  const int kind = id & kKindBits;
  if (surface) return kind == kCircle || kind == kPlane;
  return kind == kLine || kind == kCylinder || kind == kCone;
}

int form_compute(bool in_plane, int32_t code, double nominal_angle, double reference_length,
                 std::span<const SetPoint> hits, const FeatureRec& workplane,
                 const FeatureRec& feature, const FeatureRec& datum, FeatureRec& out) {
  if (code < kAngularity || code > kPerpendicularity + 1) return kErrBadRequest;
  const OrientationPair pair = {code - (code - kAngularity) % 2, form_check(feature.id, true),
                                form_check(datum.id, true)};
  Vec3 f = feature.ijk, d = datum.ijk;
  if (!(length(f) > 0 && length(d) > 0)) return kErrFeatureKind;  // a sphere has no direction
  if (in_plane) {
    out.refplane = workplane.name.view();
    Vec3 place = feature.xyz, datum_place = datum.xyz;
    int result = kOk;
    if (form_check(feature.id, false))
      result = proj_lineplane(place.v, f.v, workplane.ijk, workplane.scn[1]);
    if (result == kOk && form_check(datum.id, false))
      result = proj_lineplane(datum_place.v, d.v, workplane.ijk, workplane.scn[1]);
    if (result < 0) return result;
  }
  if (pair.feature_is_surface && pair.datum_is_surface) d = -d;

  if (reference_length != 0) {
    double angle = measured_angle(pair, f, d);
    if (is_supplement(nominal_angle, angle)) angle = D_PI - angle;
    const double error = std::remainder(angle - nominal_angle, D_PI);
    if (!(std::fabs(std::fabs(error) - D_PI2) >= D_EN10)) return kErrPerpendicular;
    const double deviation = std::fabs(std::tan(error)) * reference_length;
    set_tolerance(out, deviation, deviation);
    out.scn[2] = angle;
    return kOk;
  }

  if (hits.empty()) return kErrTooFewHits;
  lprintf(trace::kMath,
          "FORM_COMPUTE:\n reflength = %lf\n dat_plane = %d\n ft_plane  = %d\n"
          " firstIJK  = %lf %lf %lf\n datumIJK  = %lf %lf %lf\n ipts      = %d\n",
          reference_length, pair.datum_is_surface, pair.feature_is_surface, f[0], f[1], f[2], d[0],
          d[1], d[2], static_cast<int>(hits.size()));
  const int kind = feature.id & kKindBits;
  const bool projected = in_plane && form_check(feature.id, false) && form_check(datum.id, false);
  std::vector<Vec3> places;
  for (const SetPoint& hit : hits) {
    Vec3 x = hit.xyz;
    int result = kOk;
    // Hits in a bore lie all around its axis, which is what leans.
    if (kind == kCylinder || kind == kCone)
      result = proj_pointline(x.v, feature.xyz, feature.ijk, x.v);
    if (result == kOk && projected)
      result = proj_pointplane(x.v, workplane.ijk, workplane.scn[1], x.v);
    if (result < 0) return result;
    places.push_back(x);
  }
  const Vec3 direction = zone_direction(pair, nominal_angle, f, d, places);
  double largest = -999999, smallest = 999999;
  for (const Vec3& place : places) {
    largest = std::max(largest, dot(place, direction));
    smallest = std::min(smallest, dot(place, direction));
  }
  lprintf(trace::kMath, " max = %lf; min = %lf\n", largest, smallest);
  set_tolerance(out, largest - smallest, largest - smallest);
  return kOk;
}

int form_coax(double reference_length, const FeatureRec& feature, const FeatureRec& datum,
              FeatureRec& out) {
  const Vec3 half = reference_length / 2 * Vec3(feature.ijk);
  double largest = 0;
  for (const Vec3& end : {Vec3(feature.xyz) + half, Vec3(feature.xyz) - half}) {
    double foot[3];
    if (const int result = proj_pointline(end.v, datum.xyz, datum.ijk, foot); result < 0)
      return result;
    largest = std::max(largest, dist_3d(end.v, foot));
  }
  set_tolerance(out, largest, 2 * largest);
  return kOk;
}

int form_conc(const FeatureRec& feature, const FeatureRec& datum, const FeatureRec& workplane,
              FeatureRec& out) {
  double place[3], other[3];
  int result;
  if (form_check(datum.id, false)) {
    std::copy_n(feature.xyz, 3, place);
    result = proj_pointline(feature.xyz, datum.xyz, datum.ijk, other);
  } else {
    result = proj_pointplane(feature.xyz, workplane.ijk, workplane.scn[1], place);
    if (result == kOk) result = proj_pointplane(datum.xyz, workplane.ijk, workplane.scn[1], other);
  }
  if (result < 0) return result;
  const double distance = dist_3d(place, other);
  set_tolerance(out, distance, 2 * distance);
  return kOk;
}

int form_runout(std::span<const SetPoint> hits, const FeatureRec& feature, const FeatureRec& datum,
                FeatureRec& out) {
  if (hits.empty()) return kErrTooFewHits;
  const bool axial = kind_of(feature) == kPlane;
  if (!axial && !(length(datum.ijk) > D_EN08)) return kErrLineDirection;
  const auto deviation = [&](int i) {
    if (axial) return dot(hits[i].xyz, datum.ijk) - feature.scn[1];
    return distance_from_axis(hits[i].xyz, datum.xyz, datum.ijk) - feature.scn[0];
  };
  write_deviations(static_cast<int>(hits.size()), {1, 1, 100000.0}, deviation, out);
  set_tolerance(out, out.form, out.form);
  return kOk;
}

int CalcFormErrUser(const FeatureRec& feature, double& form) {
  form = feature.form;
  return kOk;
}

}  // namespace qt7
