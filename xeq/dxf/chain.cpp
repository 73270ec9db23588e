#include "xeq/dxf/chain.h"

#include <numeric>

#include "xeq/translate/nearest.h"

namespace qt7::dxf {
namespace {

constexpr double kDeleted = 999999;  // as a point's x
constexpr double kTooFar = 999999;

}  // namespace

void sort_points(std::vector<Vec3>& points, double jump_limit) {
  const int count = static_cast<int>(points.size());
  // Of equally near points the one that stands first wins, so a point's rank is its place.
  NearestPoints left(points);
  std::vector<int> order(count), place_of(count);
  std::iota(order.begin(), order.end(), 0);
  std::iota(place_of.begin(), place_of.end(), 0);
  const auto is_deleted = [&](int point) { return points[point][0] == kDeleted; };
  for (int point = 0; point < count; ++point)
    if (is_deleted(point)) left.remove(point);

  bool restarted = false;
  for (int place = 0; place + 1 < count; ++place) {
    const int here = order[place];
    if (is_deleted(here)) continue;
    left.remove(here);
    const auto nearest = left.nearest(points[here], kTooFar);
    if (!nearest) continue;
    if (nearest->distance > jump_limit && !restarted) {
      std::swap(order[0], order[place]);
      restarted = true;
      continue;
    }
    const int displaced = order[place + 1], freed = place_of[nearest->index];
    std::swap(order[place + 1], order[freed]);
    place_of[displaced] = freed;
    if (!is_deleted(displaced)) left.set_rank(displaced, freed);
  }

  std::vector<Vec3> chain;
  for (const int point : order)
    if (!is_deleted(point)) chain.push_back(points[point]);
  points = std::move(chain);
}

}  // namespace qt7::dxf
