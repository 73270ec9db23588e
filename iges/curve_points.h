// Points, lines, circular and conic arcs as something that probing points can be spread along.
#pragma once
#include <functional>
#include <optional>

#include "iges/geometry.h"

namespace qt7::iges {

struct Curve {
  double length = 0;
  std::function<Vec3(double)> point_after;  // that length from the start, in the model
  bool keeps_off_edges = false;
};
// None for a conic that is degenerate or not in standard position.
std::optional<Curve> curve_of(const IgesEntity& entity, const Placement& placement);

// Equally spaced places along a curve, the ends included. A curve without length has one.
struct Spread {
  double first = 0, step = 0;
  double count = 1;  // a real, because a wrong spacing can ask for any number
};
Spread spread_along(const Curve& curve, double spacing, double edge_offset);

}  // namespace qt7::iges
