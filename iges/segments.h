// Runs of probing points, and a short way through all of them.
#pragma once
#include <span>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::iges {

struct Segment {
  std::size_t first, count;  // of its points; at least one
  bool reversed = false;

  std::size_t point(std::size_t step) const { return first + (reversed ? count - 1 - step : step); }
  std::size_t start() const { return point(0); }
  std::size_t end() const { return point(count - 1); }
};

// From the first segment always on to the nearest end of another; the ring that this gives is
// opened at its longest jump. Of equally near ends the earlier segment's wins, and of one segment's
// the last.
std::vector<Segment> sort_segments(std::span<const Segment> segments, std::span<const Vec3> points);

}  // namespace qt7::iges
