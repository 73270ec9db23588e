// Joins the points of a scan into straight lines, and tells each step on standard output.
#pragma once
#include <optional>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::iges {

class ScanLines {
 public:
  struct Line {
    Vec3 start, last;
  };

  // A line goes on while its points, seen from its start, stay within this angle of its second.
  explicit ScanLines(double max_angle_rad);

  // Both give the line that has ended by it, if any.
  std::optional<Line> add(const Vec3& point);
  std::optional<Line> flush();

 private:
  double CosMaxAngleLine_;
  int points_ = 0;  // of the current line, counted up to 2
  Line line_;
  Vec3 ijk_;
};

}  // namespace qt7::iges
