#include "qt7/gui/learn/ways/way_by_hand.h"

#include <algorithm>
#include <deque>

#include "qt7/gui/learn/ways/place_in_run.h"

namespace qt7 {
namespace {

struct {
  std::deque<Vec3> places;
  int64_t forgotten = 0;  // of the first ones
} seen;

}  // namespace

void watch_hand() {
  constexpr double kApart_mm = 0.5;
  constexpr std::size_t kMost = 20000;
  const Vec3 place = scales_now();
  if (!seen.places.empty() && length(place - seen.places.back()) < kApart_mm) return;
  seen.places.push_back(place);
  if (seen.places.size() > kMost) seen.places.pop_front(), ++seen.forgotten;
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

}  // namespace qt7
