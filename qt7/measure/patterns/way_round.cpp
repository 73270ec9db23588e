#include "qt7/measure/patterns/way_round.h"

#include <algorithm>
#include <cmath>

#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"

namespace qt7 {
namespace {

constexpr double kLargestStep = D_PI6;

double nearest_to_centre(const Vec3& from, const Vec3& to) {
  const Vec3 way = to - from;
  const double square = dot(way, way);
  const double part = square > 0 ? std::clamp(-dot(from, way) / square, 0., 1.) : 0;
  return length(from + part * way);
}

// A way that begins nearer may still lead outwards.
bool keeps_off(const Vec3& from, const Vec3& to, double room) {
  return nearest_to_centre(from, to) >= std::min(length(from), room) - D_EN06;
}

// Of the ball's centre: half the distance that the pattern's own ways keep.
double room_around(double radius, double ring) { return (radius + probe_radius() + ring) / 2; }

// Angles from one to the other in equal steps, both included.
std::vector<double> turn(double from, double to) {
  const int steps = static_cast<int>(std::ceil(std::abs(to - from) / kLargestStep));
  std::vector<double> angles = {from};
  for (int i = 1; i <= steps; ++i) angles.push_back(from + (to - from) * i / steps);
  return angles;
}

double corner_radius(double ring, double room) {
  return std::max(ring, room / std::cos(kLargestStep / 2));
}

// Leaves out the corners that needn't be gone to.
std::vector<Vec3> shorten(const Vec3& from, const std::vector<Vec3>& corners, const Vec3& to,
                          double room) {
  std::vector<Vec3> way;
  Vec3 at = from;
  for (std::size_t next = 0; next < corners.size() && !keeps_off(at, to, room); ++next) {
    std::size_t far = corners.size() - 1;
    while (far > next && !keeps_off(at, corners[far], room)) --far;
    way.push_back(at = corners[next = far]);
  }
  return way;
}

double angle_of(const Vec3& local) { return std::atan2(local[1], local[0]); }

double made_positive(double angle) {
  const double rest = std::fmod(angle, D_2PI);
  return rest < 0 ? rest + D_2PI : rest;
}

// From there to where the pattern begins. Beyond the arc there may be a wall or the table.
double sweep_to_start(double from, const StandingRound& feature) {
  const double arc = feature.arc.end - feature.arc.start,
               back = made_positive(from - feature.arc.start);
  const double step = feature.hits > 1 ? arc / (feature.hits - 1) : D_2PI;
  const bool closed = arc + step >= D_2PI - D_EN06;
  const double beyond_back = closed ? 0 : std::max(0., back - arc);
  const double beyond_on = closed ? 0 : D_2PI - std::max(back, arc);
  const bool goes_back = beyond_back == beyond_on ? back <= D_PI : beyond_back < beyond_on;
  return goes_back ? -back : D_2PI - back;
}

// The smaller one, unless it crosses a wide gap between the places: a wall or the table may be
// there.
double sweep_past(double from, double to, std::span<const Vec3> places) {
  constexpr double kWideGap = D_PI * 5 / 6;
  std::vector<double> angles;
  for (const Vec3& place : places) angles.push_back(made_positive(angle_of(place)));
  std::ranges::sort(angles);
  double behind_gap = 0, widest = 0;
  for (std::size_t i = 0; i < angles.size(); ++i) {
    const double before = i ? angles[i - 1] : angles.back() - D_2PI;
    if (angles[i] - before > widest) widest = angles[i] - before, behind_gap = angles[i];
  }
  const auto on_arc = [=](double angle) { return made_positive(angle - behind_gap + D_EN06); };
  const double sweep = widest > kWideGap ? on_arc(to) - on_arc(from) : made_positive(to - from);
  return widest > kWideGap || sweep <= D_PI ? sweep : sweep - D_2PI;
}

// At the height of `from`. Above the feature nothing is in the way.
std::vector<Vec3> turn_about_axis(const Vec3& from, const Vec3& to, double radius, double sweep) {
  const Vec3 begin = {from[0], from[1], 0}, end = {to[0], to[1], 0};
  if (length(begin) < radius) return {};
  const double ring = length(end), room = room_around(radius, ring), angle = angle_of(begin);
  std::vector<Vec3> corners;
  for (const double at : turn(angle, angle + sweep))
    corners.push_back(cyltorect(corner_radius(ring, room), at, 0));
  std::vector<Vec3> way = shorten(begin, corners, end, room);
  for (Vec3& corner : way) corner[2] = from[2];
  return way;
}

}  // namespace

bool clears_ball(const Vec3& from, const Vec3& to, double radius) {
  return keeps_off(from, to, radius + probe_radius());
}

std::vector<Vec3> way_round(const Vec3& from, const Vec3& to, const StandingRound& feature) {
  return turn_about_axis(from, to, feature.radius, sweep_to_start(angle_of(from), feature));
}

std::vector<Vec3> way_past_touches(const Vec3& from, const Vec3& to, double radius,
                                   std::span<const Vec3> places) {
  return turn_about_axis(from, to, radius, sweep_past(angle_of(from), angle_of(to), places));
}

std::vector<Vec3> way_to_first_touch(const Vec3& from, const Vec3& to, double radius,
                                     std::span<const Vec3> places) {
  const Vec3 above = {to[0], to[1], from[2]};
  if (nearest_to_centre({from[0], from[1], 0}, {to[0], to[1], 0}) >= radius + probe_radius())
    return {};
  std::vector<Vec3> way = way_past_touches(from, above, radius, places);
  if (length(above - to) > D_EN03) way.push_back(above);
  return way;
}

std::vector<Vec3> way_over_ball(const Vec3& from, const Vec3& to, double radius) {
  const auto polar = [](const Vec3& v) { return std::atan2(std::hypot(v[0], v[1]), v[2]); };
  const double room = room_around(radius, length(to)), off = corner_radius(length(to), room);
  const double azimuth = angle_of(from), last = polar(to);
  std::vector<Vec3> corners;
  for (const double at : turn(polar(from), last)) corners.push_back(sphtorect(off, azimuth, at));
  for (const double at : turn(azimuth, angle_of(to))) corners.push_back(sphtorect(off, at, last));
  return shorten(from, corners, to, room);
}

}  // namespace qt7
