#include "qt7/geometry/construct/locate_hole.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/alignment/head_alignment.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

void trace_point(const char* name, const Vec3& p) {
  lprintf(trace::kTip, "%s = %.3lf %.3lf %.3lf\n", name, p[0], p[1], p[2]);
}

int not_in_hole(std::string text) {
  error_details().error_text = std::move(text);
  return kErrWithOwnText;
}

int locate_ball(const TipRecord& tip, const FeatureRec& plane, const SetPoint& hit,
                FeatureRec& result) {
  const int projected = proj_pointplane(hit.xyz, plane.ijk, plane.scn[1], result.xyz);
  if (projected < 0) return projected;
  const double height = length(Vec3(hit.xyz) - Vec3(result.xyz)), radius = tip.prbdia / 2;
  if (radius > height) return kOk;
  const double unit = cv()->inch ? kMmPerInch : 1;
  return not_in_hole(format_text("%s\n%s = %.3lf\n%s = %.3lf", "The Probe is not in a hole",
                                 "Probe Radius", radius / unit,
                                 "Dist from Probe Center to RefPlane", height / unit));
}

int locate_taper(const TipRecord& tip, const FeatureRec& plane, const SetPoint& hit,
                 FeatureRec& result) {
  const double half_angle = tip.angle / 2;
  const double to_apex = length(Vec3(tip.xyz) - Vec3(tip.apex));
  lprintf(trace::kTip, "HA = %.3lf; dist = %.3lf; iptbuff[0] = %.3lf %.3lf %.3lf\n",
          half_angle * RADI, to_apex, hit.xyz[0], hit.xyz[1], hit.xyz[2]);
  const Vec3 shaft = shaft_in_force(tip), apex = Vec3(hit.xyz) + to_apex * shaft;
  lprintf(trace::kTip, "shaft = %.3lf %.3lf %.3lf; APEX = %.3lf %.3lf %.3lf\n", shaft[0], shaft[1],
          shaft[2], apex[0], apex[1], apex[2]);

  // Where the apex stands above the plane, and where the shaft goes through it.
  Vec3 foot, pierced;
  int error = proj_pointplane(apex.v, plane.ijk, plane.scn[1], foot.v);
  if (error == kOk) error = int_lineplane(apex.v, shaft.v, plane.ijk, pierced.v, plane.scn[1]);
  if (error < 0) return error;
  trace_point("PAP", foot);
  trace_point("PAI", pierced);

  Vec3 to_far_side = pierced;
  const double along_shaft = length(apex - pierced), depth = length(apex - foot);
  if (line_2points(foot.v, to_far_side.v) < 0 || along_shaft == depth) {
    foot.copy_to(result.xyz);
    lprintf(trace::kTip, "IJKs the same: ->xyz = %.3lf %.3lf %.3lf\n", foot[0], foot[1], foot[2]);
    return kOk;
  }
  trace_point("VS", -to_far_side);
  trace_point("VL", to_far_side);
  const double tilt = std::acos(std::min(depth / along_shaft, 1.0));
  lprintf(trace::kTip, "LAI = %.3lf; LAP = %.3lf; A1 = %.3lf\n", along_shaft, depth, tilt * RADI);
  // The far side of a cone that is tilted that much never meets the plane.
  if (tilt > half_angle || half_angle + tilt >= D_PI2)
    return not_in_hole(format_text("Apex (%.2lf) hitting bottom edge (A1 = %.2lf)\n",
                                   tip.angle * RADI, tilt * RADI));

  const double far_side = std::tan(half_angle + tilt) * depth;
  const double near_side = std::tan(half_angle - tilt) * depth;
  const Vec3 far_point = foot + far_side * to_far_side, near_point = foot - near_side * to_far_side;
  lprintf(trace::kTip, "AL = %.3lf; LL = %.3lf\n", (half_angle + tilt) * RADI, far_side);
  trace_point("PL", far_point);
  lprintf(trace::kTip, "AS = %.3lf; LS = %.3lf\n", (half_angle - tilt) * RADI, near_side);
  trace_point("PS", near_point);
  sym_point(far_point.v, near_point.v, result.xyz);
  return kOk;
}

}  // namespace

int locate_meas(const TipRecord& tip, const FeatureRec& plane, std::span<const SetPoint> hits,
                FeatureRec& result) {
  int error = kErrTooFewHits;
  if (!hits.empty()) {
    const SetPoint& hit = hits.front();
    std::copy_n(plane.ijk, 3, result.ijk);
    result.refplane = plane.name.view();
    result.pts = 1;
    result.id = kPoint;
    error = (tip.taper == 1 ? locate_taper : locate_ball)(tip, plane, hit, result);
    if (error == kOk)
      SetProbeCompInfo(result, hit.tip_address, hit.diameter_selector, 1, hit.table_angle);
  }
  lprintf(trace::kMath, "locate_meas: RetVal = %d\n", error);
  return error;
}

}  // namespace qt7
