// Planes through hits: the direction in which they scatter least.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/flatness.h"
#include "qt7/geometry/fits/solvers.h"
#include "qt7/geometry/fits/stand_off.h"
#include "qt7/geometry/form_plot_data.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {
namespace {

int least_scatter(std::span<const SetPoint> hits, Vec3& middle, Vec3& normal) {
  double a[kMaxHits][3], w[3], v[3][3];
  const HitPositions positions(hits);
  middle = centroid(positions);
  for (int i = 0; i < positions.size(); ++i) (positions[i] - middle).copy_to(a[i]);
  if (svdcmp(a, w, v, positions.size(), 3) != 0) return kErrPlaneFit;
  int least = w[0] >= w[1] ? 1 : 0;
  if (w[2] < w[least]) least = 2;
  // Hits in a row, or all in one place, leave the plane free to turn.
  double extents[] = {w[0], w[1], w[2]};
  std::sort(extents, extents + 3);
  if (!(extents[1] > 1e-4)) return kErrDegenerate;
  normal = {v[0][least], v[1][least], v[2][least]};
  return kOk;
}

// outside: where the probe came from; null when only the last hit's direction tells it.
int fit_plane(std::span<const SetPoint> hits, const Vec3* outside, FeatureRec& out) {
  Vec3 middle, normal;
  if (const int result = least_scatter(hits, middle, normal); result < 0) return result;
  trace_vector("svd ijk = ", normal);
  trace_vector("svd xyz = ", middle);
  const SetPoint& last = hits.back();
  const Vec3 side = outside ? *outside : Vec3(last.xyz) - Vec3(last.ijk) - middle;
  if (dot(side, normal) < 0) normal = -normal;
  if (const int result = normalise(normal); result < 0) return result;
  middle.copy_to(out.xyz);
  normal.copy_to(out.ijk);
  out.scn[0] = out.scn[1] = dot(middle, normal);
  return kOk;
}

// Balls of different size tilt the plane through their centres, and so the way back to the surface:
// each turn takes most of what is left.
int fit_centres(std::span<const SetPoint> hits, const Vec3* outside, FeatureRec& out) {
  constexpr int kMostTurns = 10;
  constexpr double kSettled = 1e-10;
  std::vector<StandOff> sides;
  int result = possible_stand_offs(hits, sides);
  if (result == kOk) result = fit_plane(hits, outside, out);
  if (sides[0].side == 0) return result;
  Vec3 before;
  for (int i = 0; i < kMostTurns && result == kOk && length(before - out.ijk) > kSettled; ++i) {
    before = out.ijk;
    result = fit_plane(at_equal_distance(hits, sides[0], before), outside, out);
  }
  return result;
}

}  // namespace

int plane_meas(bool plot, bool minimum_zone, std::span<SetPoint> hits, FeatureRec& out) {
  int result = check_hits(hits, 3, kErrPlaneFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< plane_meas\n");
  out.id = kPlane;
  const SetPoint* deciding = first_compensable(hits);
  const Vec3 outside = deciding ? -Vec3(deciding->ijk) : Vec3();
  result = fit_centres(hits, deciding ? &outside : nullptr, out);
  if (result == kOk && deciding) {
    result = tip_UseVCptbuff(hits, out);
    if (result == kOk) result = fit_plane(hits, &outside, out);
  }
  if (result == kOk) {
    write_deviations(
        static_cast<int>(hits.size()), {4, 3, 99999.9},
        [&](int i) { return dot(Vec3(hits[i].xyz) - Vec3(out.xyz), out.ijk); }, out);
    if (minimum_zone) {
      result = Flatness(hits, out, out.form);
      lprintf(trace::kMath, "Y_14.5 flatness formerr: %lf\n", out.form);
    }
  }
  if (result == kOk && plot) {
    Vec3 smallest = hits[out.minpt - 1].xyz, largest = hits[out.maxpt - 1].xyz;
    result = setupplot(out, hits, out.ijk, out.xyz, smallest.v, largest.v);
  }
  result = with_own_error(result, kErrPlaneFit);
  lprintf(trace::kMath, ">> plane_meas: RetVal = %d\n", result);
  return result;
}

}  // namespace qt7
