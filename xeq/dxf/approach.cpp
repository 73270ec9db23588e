#include "xeq/dxf/approach.h"

#include <algorithm>
#include <numeric>

namespace qt7::dxf {
namespace {

constexpr double kLeastSide = 0.001;  // of a direction that tells on which side of a curve it is

}  // namespace

void turn_square(const std::vector<Curve>& curves, const std::vector<Vec3>& points,
                 double tolerance, double beside, std::vector<Vec3>& directions) {
  std::vector<int> from_left(points.size());
  std::iota(from_left.begin(), from_left.end(), 0);
  const auto x_of = [&](int point) { return points[point][0]; };
  std::ranges::sort(from_left, {}, x_of);

  std::vector<Vec3> sums(points.size());
  for (const Curve& curve : curves) {
    for (const Piece& piece : curve) {
      // Many short lines count no more than the long one that they stand for.
      const double weight = std::min(piece.length() / beside, 1.0);
      const std::vector<Vec3> extremes = piece.extremes();
      const auto [low, high] =
          std::ranges::minmax(extremes, {}, [](const Vec3& point) { return point[0]; });
      const auto end = std::ranges::upper_bound(from_left, high[0] + beside, {}, x_of);
      for (auto at = std::ranges::lower_bound(from_left, low[0] - beside, {}, x_of); at < end;
           ++at) {
        const double t = piece.nearest(points[*at]), distance = length(piece.at(t) - points[*at]);
        const bool begins_there = std::min(t, 1 - t) * piece.length() <= tolerance;
        if (distance > (begins_there ? beside : tolerance)) continue;
        const Vec3 &way = directions[*at], along = piece.direction(t);
        const Vec3 side = way - dot(way, along) / dot(along, along) * along;
        // What it nearly follows counts less, and so do centre lines that cross the curve.
        if (const double size = length(side); size > kLeastSide)
          sums[*at] = sums[*at] + weight / std::sqrt(size) * side;
      }
    }
  }
  for (std::size_t i = 0; i < points.size(); ++i)
    if (const double size = length(sums[i]); size > 0) directions[i] = 1 / size * sums[i];
}

}  // namespace qt7::dxf
