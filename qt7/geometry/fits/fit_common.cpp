#include "qt7/geometry/fits/fit_common.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/fits/solvers.h"

namespace qt7 {

int check_hits(std::span<const SetPoint> hits, int least, int own_error) {
  if (static_cast<int>(hits.size()) < least) return kErrTooFewHits;
  if (hits.size() > kMaxHits) return kErrTooManyHits;
  const auto finite = [](const double v[3]) {
    return std::isfinite(v[0]) && std::isfinite(v[1]) && std::isfinite(v[2]);
  };
  for (const SetPoint& hit : hits)
    if (!finite(hit.xyz) || !finite(hit.ijk)) return own_error;
  return kOk;
}

void raise_small_coordinates(std::span<SetPoint> hits, double limit) {
  for (SetPoint& hit : hits)
    for (double& coordinate : hit.xyz)
      if (std::fabs(coordinate) < limit) coordinate = limit;
}

const SetPoint* first_compensable(std::span<const SetPoint> hits) {
  const auto hit = std::find_if(hits.begin(), hits.end(), [](const SetPoint& candidate) {
    return candidate.tip_address != -1 && m_vectleng(candidate.ijk) > D_PT5;
  });
  return hit == hits.end() ? nullptr : &*hit;
}

Vec3 centroid(std::span<const Vec3> points) {
  Vec3 sum;
  for (const Vec3& point : points) sum = sum + point;
  return 1.0 / static_cast<double>(points.size()) * sum;
}

bool find_scatter(std::span<const Vec3> points, Scatter& scatter) {
  double a[kMaxHits][3], w[3], v[3][3];
  const Vec3 middle = centroid(points);
  for (size_t i = 0; i < points.size(); ++i) (points[i] - middle).copy_to(a[i]);
  if (svdcmp(a, w, v, static_cast<int>(points.size()), 3) != 0) return false;
  int order[3] = {0, 1, 2};
  std::sort(order, order + 3, [&](int i, int j) { return w[i] > w[j]; });
  for (int i = 0; i < 3; ++i) {
    const int k = order[i];
    scatter.axes[i] = {v[0][k], v[1][k], v[2][k]};
    scatter.sizes[i] = w[k] / std::sqrt(static_cast<double>(points.size()));
  }
  return true;
}

double distance_from_axis(const Vec3& point, const Vec3& axis_point, const Vec3& axis) {
  const Vec3 from = point - axis_point;
  return length(from - dot(from, axis) / dot(axis, axis) * axis);
}

int32_t side_of_axis(const SetPoint& hit, const FeatureRec& feature) {
  const Vec3 axis = feature.ijk, from = Vec3(hit.xyz) - Vec3(feature.xyz);
  return dot(from - dot(from, axis) * axis, hit.ijk) > 0 ? 0 : kOutside;
}

HitLevels split_into_levels(int hits) {
  const int count = std::max(static_cast<int>(std::sqrt(static_cast<double>(hits))), 1);
  return {count, hits / count, hits % count};
}

int with_own_error(int result, int own_error) {
  return result == kErrDegenerate || result == kErrSystem ? own_error : result;
}

void trace_vector(const char* label, const Vec3& v) { dbgprintf(trace::kMath, 2, label, 3, v.v); }

void trace_positions(const char* label, std::span<const SetPoint> hits) {
  if (!(debuglevel & trace::kMath)) return;
  int number = 0;
  for (const SetPoint& hit : hits)
    lprintf(trace::kMath, "%s%3d: %lf %lf %lf\n", label, number++, hit.xyz[0], hit.xyz[1],
            hit.xyz[2]);
}

void keep_as_seed(const FeatureRec& result, FeatureRec& seed) {
  seed = result;
  seed.id |= kSeedGiven;
}

}  // namespace qt7
