// The line in space along which hits scatter most.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/solvers.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {
namespace {

constexpr int kPolishing = 3;

int principal_axis(const HitPositions& hits, const Vec3& middle, Vec3& axis) {
  double m[3][3] = {};
  for (const Vec3& hit : std::span<const Vec3>(hits)) {
    const Vec3 d = hit - middle;
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) m[i][j] += d[i] * d[j];
  }
  const double extent = m[0][0] + m[1][1] + m[2][2];
  if (!(extent > D_EN08)) return kErrDegenerate;
  for (auto& row : m)
    for (double& value : row) value /= extent;

  // The largest root of the characteristic equation, whose first coefficient is now -1.
  const Vec3 a = m[0], b = m[1], c = m[2];
  const double minors =
      a[0] * b[1] - a[1] * b[0] + a[0] * c[2] - a[2] * c[0] + b[1] * c[2] - b[2] * c[1];
  double r1, r2, r3;
  Cubic(-1, minors, -dot(a, cross(b, c)), r1, r2, r3);
  const double root = std::max({r1, r2, r3});
  lprintf(trace::kMath, "l1-3 = %lf %lf %lf\n", extent * r1, extent * r2, extent * r3);

  // Every row of the adjugate of m - root shows the direction; the longest one best.
  const Vec3 p = a - Vec3(root, 0, 0), q = b - Vec3(0, root, 0), r = c - Vec3(0, 0, root);
  for (const Vec3& row : {cross(q, r), cross(r, p), cross(p, q)})
    if (dot(row, row) > dot(axis, axis)) axis = row;
  if (!(dot(axis, axis) > 0)) return kErrDegenerate;
  for (int i = 0; i < kPolishing; ++i) {
    axis = 1 / length(axis) * axis;
    axis = spin(m, axis);
  }
  return normalise(axis);
}

}  // namespace

int line3d_meas(int compensate, std::span<SetPoint> hits, FeatureRec& out) {
  int result = check_hits(hits, 2, kErrLineFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< line3d_meas\n");
  if (compensate == 1) {
    out.id = kLine | kTouchedAlong;
    if (result = tip_UseVCptbuff(hits, out); result < 0) return result;
  }
  SetProbeCompInfo(out, hits[0].tip_address, hits[0].diameter_selector, compensate,
                   hits[0].table_angle);
  out.id = kLine;
  const HitPositions positions(hits);
  const Vec3 middle = centroid(positions);
  trace_vector("cent = ", middle);
  Vec3 axis;
  result = principal_axis(positions, middle, axis);
  if (result == kOk) {
    if (dot(positions[positions.size() - 1] - positions[0], axis) < 0) axis = -axis;
    middle.copy_to(out.xyz);
    axis.copy_to(out.ijk);
    write_deviations(
        positions.size(), {3, 2},
        [&](int i) { return distance_from_axis(positions[i], middle, axis); }, out);
  }
  lprintf(trace::kMath, "<< line3d_meas\n");
  return with_own_error(result, kErrLineFit);
}

}  // namespace qt7
