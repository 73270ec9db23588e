// The line in space along which hits scatter most.
#include <algorithm>
#include <vector>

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

// An edge doesn't run along the machine's axes, but a joystick pushes along them. The ball touches
// across the edge, so what a push has along it says nothing.
std::vector<SetPoint> pushed_across(std::span<const SetPoint> hits, const Vec3& axis) {
  constexpr double kLeastAcross = 0.2;  // below it the hits stand one behind the other
  std::vector<SetPoint> across(hits.begin(), hits.end());
  for (SetPoint& hit : across) {
    const Vec3 push = hit.ijk, left = push - dot(push, axis) * axis;
    if (length(left) > kLeastAcross * length(push)) (1 / length(left) * left).copy_to(hit.ijk);
  }
  return across;
}

// Balls of different size turn the line through their centres a little, and so the way across it.
int compensate_across(std::span<SetPoint> hits, const FeatureRec& line) {
  constexpr int kMostRounds = 10;
  constexpr double kSettled = 1e-10;
  std::vector<SetPoint> moved(hits.begin(), hits.end());
  Vec3 before;
  for (int round = 0; round < kMostRounds; ++round) {
    const HitPositions positions(moved);
    Vec3 axis;
    if (const int result = principal_axis(positions, centroid(positions), axis); result < 0)
      return result;
    if (round > 0 && length(cross(axis, before)) <= kSettled) break;
    moved = pushed_across(hits, axis);
    if (const int result = tip_UseVCptbuff(moved, line); result < 0) return result;
    before = axis;
  }
  for (size_t i = 0; i < hits.size(); ++i) {
    std::copy_n(moved[i].xyz, 3, hits[i].xyz);
    hits[i].tip_address = moved[i].tip_address;
  }
  return kOk;
}

}  // namespace

int line3d_meas(int compensate, std::span<SetPoint> hits, FeatureRec& out) {
  int result = check_hits(hits, 2, kErrLineFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< line3d_meas\n");
  if (compensate == 1) {
    out.id = kLine | kTouchedAlong;
    if (result = compensate_across(hits, out); result < 0)
      return with_own_error(result, kErrLineFit);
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
