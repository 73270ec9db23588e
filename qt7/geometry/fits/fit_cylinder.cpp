#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_axial.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {
namespace {

// Whether the hits were taken against the axis: from the first to the last, or when those two stand
// on one level, to the first hit on another.
bool taken_against(const Vec3& axis, const HitPositions& hits) {
  constexpr double kSameLevel = 0.1, kOtherLevel = 0.5;  // of the height of all hits
  const auto way_to = [&](int i) { return dot(hits[i] - hits[0], axis); };
  double height = 0;
  for (int i = 0; i < hits.size(); ++i) height = std::max(height, std::fabs(way_to(i)));
  int other = hits.size() - 1;
  if (std::fabs(way_to(other)) <= kSameLevel * height)
    for (other = 0; std::fabs(way_to(other)) < kOtherLevel * height;) ++other;
  return way_to(other) < 0;
}

// The result lies next to the middle of the hits and points the way they were taken.
int fit_cylinder(std::span<const SetPoint> hits, int pass, AxialSurface& surface, FeatureRec& out) {
  const HitPositions positions(hits);
  lprintf(trace::kMath, "\ncall DoCyl() ... pass=%d ... points=%d\n", pass, positions.size());
  trace_positions("BEFORE ", hits);
  const auto fit = pass == 1 ? fit_axial : refit_axial;
  if (const int result = fit(hits, AxialKind::kCylinderSurface, surface); result < 0) {
    lprintf(kAnyCategory, "\nDoCyl: pass=%d ***** FAILED!\n", pass);
    return result;
  }
  if (taken_against(surface.axis, positions)) surface.axis = -surface.axis;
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
  result = fit_cylinder(hits, 1, surface, out);
  if (result == kOk) {
    const SetPoint* deciding = first_compensable(hits);
    out.id = kCylinder | (deciding ? side_of_axis(*deciding, out) : 0);
    keep_as_seed(out, seed);
    if (deciding) {
      result = tip_UseVCptbuff(hits, out);
      if (result == kOk) result = fit_cylinder(hits, 2, surface, out);
    }
  }
  result = with_own_error(result, kErrCylinderFit);
  lprintf(trace::kMath, ">> EXIT: cylinder_meas: %d\n", result);
  return result;
}

}  // namespace qt7
