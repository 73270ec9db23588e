#include "qt7/gui/learn/ways/way_by_hand.h"

#include <algorithm>
#include <deque>

namespace qt7 {
namespace {

struct {
  std::deque<Vec3> places;
  int64_t forgotten = 0;        // of the first ones
  std::deque<int64_t> touches;  // the moments
} seen;

constexpr double kApart_mm = 0.5, kClear_mm = 3;

// To the last place on the way there that lies far enough from the wall.
void back_off(std::vector<Vec3>& way, std::size_t touch) {
  const Vec3 wall = way[touch];
  const auto is_clear = [&](const Vec3& place) { return length(place - wall) >= kClear_mm; };
  const auto there = way.begin() + touch;
  const auto before = std::find_if(std::reverse_iterator(there), way.rend(), is_clear);
  if (before == way.rend()) return;
  const Vec3 back = *before - wall;
  std::fill(before.base(), std::find_if(there, way.end(), is_clear),
            wall + kClear_mm / length(back) * back);
}

}  // namespace

void watch_hand(const Vec3& scales) {
  constexpr std::size_t kMost = 20000;
  if (!seen.places.empty() && length(scales - seen.places.back()) < kApart_mm) return;
  seen.places.push_back(scales);
  if (seen.places.size() > kMost) seen.places.pop_front(), ++seen.forgotten;
}

void watch_touch(const Vec3& scales) {
  watch_hand(scales);
  seen.touches.push_back(moment_of_hand() - 1);
  while (seen.touches.front() < seen.forgotten) seen.touches.pop_front();
}

bool is_beside_last_touch(const Vec3& scales) {
  const int64_t last = seen.touches.empty() ? -1 : seen.touches.back();
  const std::vector<Vec3> touched = way_by_hand(last, last + 1);
  return !touched.empty() && length(scales - touched[0]) <= kClear_mm + kApart_mm;
}

int64_t moment_of_hand() { return seen.forgotten + std::ssize(seen.places); }

int64_t last_moment_near(const Vec3& scales) {
  constexpr double kNear_mm = 10;  // nobody hits a place quite with the joystick
  const auto last = std::find_if(seen.places.rbegin(), seen.places.rend(), [&](const Vec3& place) {
    return length(place - scales) <= kNear_mm;
  });
  return last == seen.places.rend() ? -1 : seen.forgotten + (seen.places.rend() - last) - 1;
}

std::vector<Vec3> way_by_hand(int64_t begin, int64_t end) {
  if (begin < seen.forgotten || end > moment_of_hand() || begin > end) return {};
  const auto first = seen.places.begin() - seen.forgotten;
  return {first + begin, first + end};
}

std::vector<Vec3> way_clear_of_touches(int64_t begin, int64_t end) {
  std::vector<Vec3> way = way_by_hand(begin, end);
  for (const int64_t touch : seen.touches)
    if (!way.empty() && begin <= touch && touch + 1 < end) back_off(way, touch - begin);
  return way;
}

}  // namespace qt7
