#include "sim/machine/part/way.h"

#include <cmath>

namespace qt7::sim {
namespace {

Vec3 between(const Vec3& a, const Vec3& b, double part) { return a + part * (b - a); }

}  // namespace

Way::Way(const Pose& from, const Move& move)
    : from_(from), to_(move.to), length_(qt7::length(to_.at - from.at)) {
  if (move.kind == Move::kHoming) {
    corner_ = {from.at[0], from.at[1], to_.at[2]};
    length_ = qt7::length(*corner_ - from.at) + qt7::length(to_.at - *corner_);
  } else if (move.centre) {
    centre_ = *move.centre;
    const Vec3 a = from.at - centre_, b = to_.at - centre_, normal = cross(a, b);
    if (qt7::length(normal) < D_EN06) return;  // the three points name no plane
    axis_ = unit(normal);
    arc_deg_ = RADI * std::atan2(qt7::length(normal), dot(a, b)) - (move.long_way ? D_360 : 0);
    const double first = qt7::length(a), last = qt7::length(b);
    length_ = std::hypot(std::max(first, last) * arc_deg_ / RADI, last - first);
  }
}

Vec3 Way::place(double part) const {
  if (corner_) {
    const double way = part * length_, up = qt7::length(*corner_ - from_.at);
    return way < up ? between(from_.at, *corner_, way / up)
                    : *corner_ + (way - up) * unit(to_.at - *corner_);
  }
  if (arc_deg_ == 0) return between(from_.at, to_.at, part);
  const Vec3 a = from_.at - centre_;
  const double radius = std::lerp(qt7::length(a), qt7::length(to_.at - centre_), part);
  return centre_ + radius * turned(unit(a), axis_, part * arc_deg_);
}

Pose Way::at(double part) const {
  if (part >= 1) return to_;
  return {place(part), std::lerp(from_.table_deg, to_.table_deg, part),
          std::lerp(from_.a_deg, to_.a_deg, part), std::lerp(from_.b_deg, to_.b_deg, part)};
}

}  // namespace qt7::sim
