#include "iges/segments.h"

#include <algorithm>

#include "xeq/translate/nearest.h"

namespace qt7::iges {
namespace {

std::vector<Segment> chain(std::span<const Segment> segments, std::span<const Vec3> points) {
  // The ways to run each segment, in the order in which ties are won.
  std::vector<Segment> runs;
  std::vector<Vec3> starts;
  for (const Segment& segment : segments.subspan(1)) {
    if (segment.count > 1) runs.push_back({segment.first, segment.count, true});
    runs.push_back(segment);
  }
  for (const Segment& run : runs) starts.push_back(points[run.start()]);

  NearestPoints open_runs(starts);
  std::vector<Segment> path = {segments.front()};
  while (const auto found = open_runs.nearest(points[path.back().end()], HUGE_VAL)) {
    const Segment& run = runs[static_cast<std::size_t>(found->index)];
    open_runs.remove(found->index);
    if (run.count > 1) open_runs.remove(found->index + (run.reversed ? 1 : -1));
    path.push_back(run);
  }
  return path;
}

}  // namespace

std::vector<Segment> sort_segments(std::span<const Segment> segments,
                                   std::span<const Vec3> points) {
  if (segments.size() < 2) return {segments.begin(), segments.end()};
  std::vector<Segment> path = chain(segments, points);
  double longest = 0;
  std::size_t behind_longest = 0;
  for (std::size_t i = 0; i < path.size(); ++i) {
    const std::size_t next = (i + 1) % path.size();
    const double jump = length(points[path[next].start()] - points[path[i].end()]);
    if (jump <= longest) continue;
    longest = jump;
    behind_longest = next;
  }
  std::ranges::rotate(path, path.begin() + static_cast<std::ptrdiff_t>(behind_longest));
  return path;
}

}  // namespace qt7::iges
