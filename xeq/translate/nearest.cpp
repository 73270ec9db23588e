#include "xeq/translate/nearest.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <tuple>

namespace qt7 {
namespace {

constexpr int kRemoved = std::numeric_limits<int>::max();  // as a rank
constexpr int kMostInSmallestBox = 12;

bool is_smallest(const auto& box) { return box.end - box.begin <= kMostInSmallestBox; }

// Computed as the distance of a point is, so that rounding never puts it above one in the box.
double distance_to(const auto& box, const Vec3& from) {
  Vec3 closest;
  for (int axis = 0; axis < 3; ++axis)
    closest[axis] = std::clamp(from[axis], box.low[axis], box.high[axis]);
  return length(closest - from);
}

}  // namespace

struct NearestPoints::Best {
  double distance;
  int rank = -1, index = -1;

  bool is_beaten_by(double other_distance, int other_rank) const {
    return other_rank != kRemoved &&
           (other_distance < distance || (other_distance == distance && other_rank < rank));
  }
};

NearestPoints::NearestPoints(std::span<const Vec3> points)
    : boxes_(2 * std::bit_ceil(points.size() / kMostInSmallestBox + 1)),
      entry_of_index_(points.size()),
      box_of_index_(points.size()) {
  const int count = static_cast<int>(points.size());
  entries_.reserve(points.size());
  for (int index = 0; index < count; ++index) entries_.push_back({points[index], index, index});
  build(1, 0, count);
}

void NearestPoints::build(std::size_t number, int begin, int end) {
  Box& box = boxes_[number];
  box.begin = begin, box.end = end;
  if (begin < end) box.low = box.high = entries_[begin].point;
  for (int i = begin; i < end; ++i) {
    for (int axis = 0; axis < 3; ++axis) {
      box.low[axis] = std::min(box.low[axis], entries_[i].point[axis]);
      box.high[axis] = std::max(box.high[axis], entries_[i].point[axis]);
    }
  }
  if (is_smallest(box)) {
    for (int i = begin; i < end; ++i) {
      entry_of_index_[entries_[i].index] = i;
      box_of_index_[entries_[i].index] = static_cast<int>(number);
    }
  } else {
    const int axis = largest_component(box.high - box.low), middle = begin + (end - begin) / 2;
    std::nth_element(
        entries_.begin() + begin, entries_.begin() + middle, entries_.begin() + end,
        [axis](const Entry& a, const Entry& b) { return a.point[axis] < b.point[axis]; });
    build(2 * number, begin, middle);
    build(2 * number + 1, middle, end);
  }
  find_lowest_rank(number);
}

void NearestPoints::find_lowest_rank(std::size_t number) {
  Box& box = boxes_[number];
  if (!is_smallest(box)) {
    box.lowest_rank = std::min(boxes_[2 * number].lowest_rank, boxes_[2 * number + 1].lowest_rank);
    return;
  }
  box.lowest_rank = kRemoved;
  for (int i = box.begin; i < box.end; ++i)
    box.lowest_rank = std::min(box.lowest_rank, entries_[i].rank);
}

void NearestPoints::remove(int index) { set_rank(index, kRemoved); }

void NearestPoints::set_rank(int index, int rank) {
  entries_[entry_of_index_[index]].rank = rank;
  for (std::size_t box = box_of_index_[index]; box > 0; box /= 2) find_lowest_rank(box);
}

std::optional<NearestPoints::Found> NearestPoints::nearest(const Vec3& from, double limit) const {
  Best best{limit};
  search(1, 0, from, best);
  if (best.index < 0) return {};
  return Found{best.index, best.distance};
}

std::vector<int> NearestPoints::near_shape(const DistanceFrom& distance, double limit) const {
  std::vector<int> found;
  std::vector<std::size_t> boxes = {1};
  while (!boxes.empty()) {
    const std::size_t number = boxes.back();
    const Box& box = boxes_[number];
    boxes.pop_back();
    const Vec3 half = 0.5 * (box.high - box.low);
    if (box.lowest_rank == kRemoved || distance(box.low + half) > limit + length(half)) continue;
    if (!is_smallest(box)) {
      boxes.insert(boxes.end(), {2 * number, 2 * number + 1});
      continue;
    }
    for (int i = box.begin; i < box.end; ++i)
      if (entries_[i].rank != kRemoved) found.push_back(entries_[i].index);
  }
  return found;
}

void NearestPoints::search(std::size_t number, double box_distance, const Vec3& from,
                           Best& best) const {
  const Box& box = boxes_[number];
  if (!best.is_beaten_by(box_distance, box.lowest_rank)) return;
  if (is_smallest(box)) {
    for (int i = box.begin; i < box.end; ++i) {
      const Entry& entry = entries_[i];
      const double distance = length(entry.point - from);
      if (best.is_beaten_by(distance, entry.rank)) best = {distance, entry.rank, entry.index};
    }
    return;
  }
  const auto promise = [&](std::size_t half) {
    return std::tuple(distance_to(boxes_[half], from), boxes_[half].lowest_rank, half);
  };
  const auto [first, second] = std::minmax({promise(2 * number), promise(2 * number + 1)});
  search(std::get<2>(first), std::get<0>(first), from, best);
  search(std::get<2>(second), std::get<0>(second), from, best);
}

}  // namespace qt7
