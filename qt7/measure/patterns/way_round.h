// Ways that lead around the boss, shaft or ball that is measured: to a pattern's first point, since
// only the pattern knows where it begins, and between touches by hand.
#pragma once
#include <span>
#include <vector>

#include "qt7/measure/patterns/point_pattern.h"

namespace qt7 {

// What stands around the axis of featalign, and the hits that a level takes on it.
struct StandingRound {
  double radius;
  ArcAngles arc;
  int hits;
};

// Corners of the way, none where the straight one is clear. `to` lies where the pattern's own ways
// run. About the axis, at the present height, and as far as possible on the arc of the pattern:
std::vector<Vec3> way_round(const Vec3& from, const Vec3& to, const StandingRound& feature);
// Likewise about the axis, but from one touch by hand to the next. `places` are all those that the
// hand has led the probe to, so the way keeps to their side.
std::vector<Vec3> way_past_touches(const Vec3& from, const Vec3& to, double radius,
                                   std::span<const Vec3> places);
// And to the first one, at the present height to above it: the straight way may hit the rim.
std::vector<Vec3> way_to_first_touch(const Vec3& from, const Vec3& to, double radius,
                                     std::span<const Vec3> places);
// About the centre of featalign; first to the distance of `to` from the pole:
std::vector<Vec3> way_over_ball(const Vec3& from, const Vec3& to, double radius);

// Whether the way keeps off the centre of featalign what a ball of that radius needs.
bool clears_ball(const Vec3& from, const Vec3& to, double radius);

}  // namespace qt7
