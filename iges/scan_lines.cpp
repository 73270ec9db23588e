#include "iges/scan_lines.h"

#include <cstdio>
#include <utility>

#include "iges/geometry.h"
#include "xeq/translate/numbers.h"

namespace qt7::iges {
namespace {

std::string shown(const Vec3& v) {
  return fixed_number(v[0], 3) + ' ' + fixed_number(v[1], 3) + ' ' + fixed_number(v[2], 3);
}

void tell(const std::string& step) { std::puts(step.c_str()); }

}  // namespace

ScanLines::ScanLines(double max_angle_rad) : CosMaxAngleLine_(std::cos(max_angle_rad)) {
  tell("4");
  tell("MaxAngleLine(RAD) = " + fixed_number(max_angle_rad) +
       " COS = " + fixed_number(CosMaxAngleLine_, 14));
}

std::optional<ScanLines::Line> ScanLines::add(const Vec3& point) {
  if (points_ == 0) {
    points_ = 1;
    line_ = {point, point};
    tell("START: " + shown(point));
    return {};
  }
  if (length(point - line_.last) == 0) return {};

  const Vec3 direction = unit(point - line_.start);
  if (points_ == 1) {
    points_ = 2;
    line_.last = point;
    ijk_ = direction;
    tell("SECOND: " + shown(point) + " IJK " + shown(ijk_));
    return {};
  }

  const double cosine = dot(ijk_, direction);
  tell("NEXT: " + shown(point) + " IJK " + shown(direction) + " DOT " + fixed_number(cosine, 14));
  const bool back_at_start = length(direction) == 0;
  if (cosine >= CosMaxAngleLine_ && !back_at_start) {
    line_.last = point;
    return {};
  }
  const Line ended = std::exchange(line_, {line_.last, point});
  ijk_ = unit(point - line_.start);
  tell("NEW: " + shown(line_.start) + ' ' + shown(point) + " IJK " + shown(ijk_));
  return ended;
}

std::optional<ScanLines::Line> ScanLines::flush() {
  if (points_ == 0) return {};
  tell("FLUSH");
  if (std::exchange(points_, 0) == 1) return {};
  return line_;
}

}  // namespace qt7::iges
