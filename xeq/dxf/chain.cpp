#include "xeq/dxf/chain.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "xeq/translate/nearest.h"

namespace qt7::dxf {
namespace {

constexpr double kDeleted = 999999;  // as a point's x
constexpr double kTooFar = 999999;

}  // namespace

void sort_points(std::vector<Vec3>& points, double jump_limit) {
  std::erase_if(points, [](const Vec3& point) { return point[0] == kDeleted; });
  const int count = static_cast<int>(points.size());
  // Of equally near points the one that stands first wins, so a point's rank is its place.
  NearestPoints left(points);
  std::vector<int> order(count), place_of(count);
  std::iota(order.begin(), order.end(), 0);
  std::iota(place_of.begin(), place_of.end(), 0);

  bool has_turned = false;
  for (int place = 0; place + 1 < count; ++place) {
    left.remove(order[place]);
    auto nearest = left.nearest(points[order[place]], kTooFar);
    if (nearest && nearest->distance > jump_limit && !std::exchange(has_turned, true)) {
      std::reverse(order.begin(), order.begin() + place + 1);
      nearest = left.nearest(points[order[place]], kTooFar);
    }
    if (!nearest) continue;
    const int displaced = order[place + 1], freed = place_of[nearest->index];
    std::swap(order[place + 1], order[freed]);
    place_of[displaced] = freed;
    left.set_rank(displaced, freed);
  }

  std::vector<Vec3> chain;
  for (const int point : order) chain.push_back(points[point]);
  points = std::move(chain);
}

}  // namespace qt7::dxf
