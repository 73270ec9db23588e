#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/fits/fit_axial.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {
namespace {

constexpr double kFurthestApex = 1e7;

// Leaves half the included angle in the record.
int fit_cone(std::span<const SetPoint> hits, int pass, AxialSurface& surface, FeatureRec& out) {
  const HitPositions positions(hits);
  lprintf(trace::kMath, "\ncall DoCone() ... pass=%d ... points=%d\n", pass, positions.size());
  trace_positions("", hits);
  const auto fit = pass == 1 ? fit_axial : refit_axial;
  if (const int result = fit(hits, AxialKind::kConeSurface, surface); result < 0) {
    lprintf(kAnyCategory, "\nDoCone: pass=%d ***** FAILED!\n", pass);
    return result;
  }
  const double to_apex = surface.offset / std::sin(surface.angle);
  // As good as a cylinder.
  if (!(std::fabs(to_apex) < kFurthestApex)) return kErrConeFit;
  (surface.place + to_apex * surface.axis).copy_to(out.xyz);
  surface.axis.copy_to(out.ijk);
  out.scn[2] = surface.angle;
  write_deviations(
      positions.size(), {6, 6, 99999.9}, [&](int i) { return surface.deviation(positions[i]); },
      out);
  return kOk;
}

}  // namespace

int cone_meas(bool no_side, FeatureRec& seed, std::span<SetPoint> hits, FeatureRec& out) {
  int result = check_hits(hits, 6, kErrConeFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< ENTER: cone_meas\n");
  AxialSurface surface;
  out.id = kCone;
  result = fit_cone(hits, 1, surface, out);
  if (result == kOk) {
    const SetPoint* deciding = no_side ? nullptr : first_compensable(hits);
    if (deciding) out.id |= side_of_axis(*deciding, out);
    keep_as_seed(out, seed);
    if (deciding) {
      result = tip_UseVCptbuff(hits, out);
      if (result == kOk) result = fit_cone(hits, 2, surface, out);
    }
  }
  out.scn[2] *= 2;
  result = with_own_error(result, kErrConeFit);
  lprintf(trace::kMath, ">> EXIT: cone_meas: %d\n", result);
  return result;
}

}  // namespace qt7
