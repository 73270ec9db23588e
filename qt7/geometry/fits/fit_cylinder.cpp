#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_axial.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {
namespace {

// The result lies next to the middle of the hits and points from the first hit to the last.
int fit_cylinder(std::span<const SetPoint> hits, const AxialSurface* start, AxialSurface& surface,
                 FeatureRec& out) {
  const HitPositions positions(hits);
  const int pass = start ? 2 : 1;
  lprintf(trace::kMath, "\ncall DoCyl() ... pass=%d ... points=%d\n", pass, positions.size());
  trace_positions("BEFORE ", hits);
  if (const int result = fit_axial(hits, AxialKind::kCylinderSurface, start, surface); result < 0) {
    lprintf(kAnyCategory, "\nDoCyl: pass=%d ***** FAILED!\n", pass);
    return result;
  }
  if (dot(positions[positions.size() - 1] - positions[0], surface.axis) < 0)
    surface.axis = -surface.axis;
  const Vec3 middle = centroid(positions);
  surface.place = surface.place + dot(middle - surface.place, surface.axis) * surface.axis;
  surface.place.copy_to(out.xyz);
  surface.axis.copy_to(out.ijk);
  out.scn[0] = surface.offset;
  out.scn[1] = 2 * surface.offset;
  write_deviations(
      positions.size(), {5, 5, 99999.9}, [&](int i) { return surface.deviation(positions[i]); },
      out);
  return kOk;
}

}  // namespace

int cylinder_meas(FeatureRec& seed, std::span<SetPoint> hits, FeatureRec& out) {
  int result = check_hits(hits, 5, kErrCylinderFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< ENTER: cylinder_meas\n");
  AxialSurface surface;
  result = fit_cylinder(hits, nullptr, surface, out);
  if (result == kOk) {
    const SetPoint* deciding = first_compensable(hits);
    out.id = kCylinder | (deciding ? side_of_axis(*deciding, out) : 0);
    keep_as_seed(out, seed);
    if (deciding) {
      result = tip_UseVCptbuff(hits, out);
      const AxialSurface first = surface;
      if (result == kOk) result = fit_cylinder(hits, &first, surface, out);
    }
  }
  result = with_own_error(result, kErrCylinderFit);
  lprintf(trace::kMath, ">> EXIT: cylinder_meas: %d\n", result);
  return result;
}

}  // namespace qt7
