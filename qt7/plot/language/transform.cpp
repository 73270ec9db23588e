#include "qt7/plot/language/transform.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "qt7/foundation/text/units.h"

namespace qt7::plot {

int dround(double value) {
  if (std::isnan(value)) return 0;
  return static_cast<int>(std::clamp<double>(std::round(value), INT_MIN, INT_MAX));
}

void Transform::set_dots_per_mm(Point dots) {
  dots_per_unit[kMillimetres] = dots;
  dots_per_unit[kInches] = {dots.x * kMmPerInch, dots.y * kMmPerInch};
}

Dot Transform::dot(Point point) const {
  const double across = ((point.x - data_offset.x) * scale.x + offset.x) * dots_per_unit[unit].x;
  const double along = ((point.y - data_offset.y) * scale.y + offset.y) * dots_per_unit[unit].y;
  return {std::round(across), std::round(turns_y() ? bottom_row - along : along)};
}

Point Transform::size(double width, double height) const {
  return {std::round(width * scale.x * dots_per_unit[unit].x),
          std::round(height * scale.y * dots_per_unit[unit].y)};
}

Point Transform::point(Dot dot) const {
  const double along = turns_y() ? bottom_row - dot.y : dot.y;
  return {(dot.x / dots_per_unit[unit].x - offset.x) / scale.x + data_offset.x,
          (along / dots_per_unit[unit].y - offset.y) / scale.y + data_offset.y};
}

DotBox Transform::box(double x, double y, double width, double height) const {
  const Dot corner = dot({x, turns_y() ? y + height : y});
  const Point extent = size(width, height);
  return {corner.x + std::min(extent.x, 0.0), corner.y + std::min(extent.y, 0.0),
          std::abs(extent.x), std::abs(extent.y)};
}

}  // namespace qt7::plot
