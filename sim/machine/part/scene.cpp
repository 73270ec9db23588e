#include "sim/machine/part/scene.h"

#include <algorithm>
#include <cmath>

namespace qt7::sim {
namespace {

constexpr Vec3 kAxes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

// A swings a hanging probe towards -Y, B turns it about Z.
Vec3 with_wrist(const Vec3& v, const Pose& pose) {
  return turned(turned(v, kAxes[0], -pose.a_deg), kAxes[2], pose.b_deg);
}

// The least value of a function that has one valley between the bounds.
template <typename Function>
double valley(Function height, double low, double high) {
  constexpr double kGolden = 0.6180339887498949;
  constexpr int kRounds = 12;
  double left = high - kGolden * (high - low), right = low + kGolden * (high - low);
  double at_left = height(left), at_right = height(right);
  for (int i = 0; i < kRounds; ++i) {
    if (at_left < at_right) {
      high = right, right = left, at_right = at_left;
      at_left = height(left = high - kGolden * (high - low));
    } else {
      low = left, left = right, at_left = at_right;
      at_right = height(right = low + kGolden * (high - low));
    }
  }
  return std::min(at_left, at_right);
}

}  // namespace

// A growing angle turns the table clockwise.
Vec3 Scene::direction_to_machine(const Vec3& direction, double table_deg) const {
  Vec3 v = direction;
  for (int i = 0; i < 3; ++i) v = turned(v, kAxes[i], turn_deg[i]);
  return table ? turned(v, table->direction, -table_deg) : v;
}

Vec3 Scene::to_machine(const Vec3& point, double table_deg) const {
  const Vec3 placed = shift + direction_to_machine(growth * point, 0);
  if (!table) return placed;
  return table->point + turned(placed - table->point, table->direction, -table_deg);
}

Nearest Scene::nearest(const Vec3& point, double table_deg) const {
  Vec3 p = table ? table->point + turned(point - table->point, table->direction, table_deg) : point;
  p = p - shift;
  for (int i = 2; i >= 0; --i) p = turned(p, kAxes[i], -turn_deg[i]);
  const Nearest own = part.nearest((1 / growth) * p);
  Nearest result{growth * own.distance, direction_to_machine(own.normal, table_deg)};
  for (const Solid& fixture : fixtures) result = either(result, fixture.nearest(point));
  return result;
}

Vec3 Scene::tip_offset(const Pose& pose) const {
  return pivot + with_wrist(probe.offset - pivot, pose);
}

Vec3 Scene::ball(const Pose& pose) const {
  Vec3 at = pose.at;
  for (int i = 0; i < 3 && !scales_corrected; ++i) at[i] /= 1 + scale_error[i];
  return at + tip_offset(pose);
}

Vec3 Scene::reading_for(const Vec3& ball_centre, const Pose& pose) const {
  Vec3 at = ball_centre - tip_offset(pose);
  for (int i = 0; i < 3 && !scales_corrected; ++i) at[i] *= 1 + scale_error[i];
  return at;
}

Vec3 Scene::normal(const Pose& pose) const { return nearest(ball(pose), pose.table_deg).normal; }

double Scene::clearance(const Pose& pose) const {
  const double of_ball = nearest(ball(pose), pose.table_deg).distance - probe.ball_diameter / 2;
  return probe.shaft_diameter > 0 ? std::min(of_ball, shaft_clearance(pose)) : of_ball;
}

// Up the shaft in steps that can't pass anything by. Exact only where it is about to touch.
double Scene::shaft_clearance(const Pose& pose) const {
  constexpr double kStride = 0.7;  // of the distance; between two samples it falls by half of that
  const Vec3 centre = ball(pose), up = with_wrist(probe.shaft_direction, pose);
  const double radius = probe.shaft_diameter / 2, begin = probe.ball_diameter / 2;
  const auto distance = [&](double way) {
    return nearest(centre + way * up, pose.table_deg).distance;
  };
  double least = kFar, where = begin;
  for (double way = begin;;) {
    const double here = distance(way);
    if (here < least) least = here, where = way;
    if (way >= probe.shaft_length) break;
    way = std::min(way + kStride * std::max(here, radius), probe.shaft_length);
  }
  const double certain = (1 - kStride / 2) * least - radius;
  if (certain > radius / 4) return certain;
  const double around = 2 * kStride * std::max(least, radius);
  return std::min(least, valley(distance, std::max(where - around, begin),
                                std::min(where + around, probe.shaft_length))) -
         radius;
}

double Scene::swing(const Pose& from, const Pose& to) const {
  const double arm = length(probe.offset - pivot) + probe.shaft_length;
  double way = arm * (std::abs(to.a_deg - from.a_deg) + std::abs(to.b_deg - from.b_deg));
  if (table) {
    const double out = std::max(length(from.at - table->point), length(to.at - table->point));
    way += (out + length(pivot) + arm) * std::abs(to.table_deg - from.table_deg);
  }
  return way / RADI;
}

}  // namespace qt7::sim
