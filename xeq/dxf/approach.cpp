#include "xeq/dxf/approach.h"

#include <algorithm>

#include "xeq/translate/nearest.h"

namespace qt7::dxf {
namespace {

constexpr double kLeastSide = 0.001;  // of a direction that tells on which side of a curve it is

}  // namespace

void turn_square(const std::vector<Curve>& curves, const std::vector<Vec3>& points,
                 double tolerance, double beside, std::vector<Vec3>& directions) {
  const NearestPoints all(points);
  std::vector<Vec3> sums(points.size());
  for (const Curve& curve : curves) {
    for (const Piece& piece : curve) {
      // Many short lines count no more than the long one that they stand for.
      const double weight = std::min(piece.length() / beside, 1.0);
      const auto distance_from = [&](const Vec3& place) {
        return length(piece.at(piece.nearest(place)) - place);
      };
      const std::vector<int> near = all.near_shape(distance_from, beside);
      for (auto at = near.begin(); at < near.end(); ++at) {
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
