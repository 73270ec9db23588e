// Bores, shafts, tapers and balls as people touch them: at a few places, roughly on levels, in any
// order, and with pushes that depend on how the probe is moved.
#pragma once
#include <array>

#include "tests/support/reference_features.h"

namespace qt7::reference {

enum class Push { kAlongMachineAxes, kBetween, kAlongNormals, kFromAbove };
enum class Stand { kUpright, kLying, kLeaning, kTurned };

struct HandTouched {
  int32_t kind = kCylinder;
  int hits = 6;
  Push push = Push::kAlongMachineAxes;
  Stand stand = Stand::kUpright;
  double ball_radius = 2;        // the hits are centres of this ball
  double other_ball_radius = 0;  // of the second tip, which takes some of the hits; 0: one tip
  double unsteady = 0.05;        // of the radius that a level is missed by
  bool two_deep = false;         // all others are on the rim
};

namespace detail {

inline Vec3 unit(const Vec3& v) { return 1 / length(v) * v; }

inline Vec3 standing(Stand stand, Random& random) {
  const double around = random.between(0, D_2PI);
  const double lean = stand == Stand::kLeaning ? random.between(3, 40) * CCDEGTORAD : D_PI2;
  switch (stand) {
    case Stand::kUpright:
      return {0, 0, random.whole(0, 1) ? 1.0 : -1.0};
    case Stand::kLying:
      return random.whole(0, 1) ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
    default:
      return {std::sin(lean) * std::cos(around), std::sin(lean) * std::sin(around), std::cos(lean)};
  }
}

inline Vec3 nearest_machine_axis(const Vec3& way) {
  Vec3 nearest;
  const int i = largest_component(way);
  nearest[i] = way[i] < 0 ? -1 : 1;
  return nearest;
}

// How many hits each level gets: two levels, or crosswise pairs.
inline std::vector<int> levels_of(int hits, bool pairs, Random& random) {
  std::vector<int> levels;
  if (pairs && hits >= 6 && random.whole(0, 2) == 0) {
    for (int rest = hits; rest > 0; rest -= 2) levels.push_back(rest == 3 ? 3 : 2);
    if (hits % 2) levels.pop_back();
    return levels;
  }
  return {(hits + 1) / 2, hits / 2};
}

inline Vec3 pushed_at(const HandTouched& how, const Vec3& into_surface, Random& random) {
  const Vec3 axis = nearest_machine_axis(into_surface);
  switch (how.push) {
    case Push::kAlongMachineAxes:
      return axis;
    case Push::kBetween:
      return unit(into_surface + axis);
    case Push::kAlongNormals:
      return unit(into_surface + random.between(0, 0.05) * random.direction());
    default:
      return {0, 0, -1};
  }
}

}  // namespace detail

// From outside: around the ball, and near its upper pole.
inline Truth touch_ball_by_hand(const HandTouched& how, Random& random) {
  Truth truth;
  truth.radius = 4 * std::pow(12, random.between(0, 1));
  truth.form = random.between(0.0005, 0.003);
  truth.place = random.between(0, 500) * random.direction();
  const double start = random.between(0, D_2PI);
  for (int i = 0; i < how.hits; ++i) {
    const double up = i == 0 ? random.between(1.4, D_PI2) : random.between(-0.15, 0.6);
    const double around = start + D_2PI * i / (how.hits - 1) + random.between(-0.25, 0.25);
    const Vec3 normal = {std::cos(up) * std::cos(around), std::cos(up) * std::sin(around),
                         std::sin(up)};
    SetPoint hit;
    const double distance = truth.radius + how.ball_radius + random.between(-0.5, 0.5) * truth.form;
    (truth.place + distance * normal).copy_to(hit.xyz);
    detail::pushed_at(how, -normal, random).copy_to(hit.ijk);
    hit.tip_address = 1;
    truth.hits.push_back(hit);
  }
  return truth;
}

// The place of a cone is its apex. The hits are ball centres; those of the second tip have its
// diameter selector.
inline Truth touch_by_hand(const HandTouched& how, Random& random) {
  const bool above = how.push == Push::kFromAbove;
  const bool inside = !above && random.whole(0, 1);
  Truth truth;
  truth.axis = detail::standing(above ? Stand::kLying : how.stand, random);
  truth.radius = 4 * std::pow(12, random.between(0, 1));
  double height = truth.radius * random.between(0.5, 4);
  if (how.kind == kCone) {
    truth.half_angle = random.between(5, 60) * CCDEGTORAD;
    height = std::min(height, truth.radius * random.between(0.4, 1.4) / std::tan(truth.half_angle));
    // The ball must fit into the narrow end.
    const double narrow = 1.2 * std::max(how.ball_radius, how.other_ball_radius);
    const double widened =
        narrow / std::cos(truth.half_angle) + height / 2 * 1.1 * std::tan(truth.half_angle);
    if (inside) truth.radius = std::max(truth.radius, widened);
  }
  const double slope = std::tan(truth.half_angle);
  const Vec3 middle = random.between(0, 500) * random.direction();
  truth.place = middle;
  if (how.kind == kCone) truth.place = middle + truth.radius / slope * truth.axis;
  truth.form = random.between(0.0005, 0.003);

  const Vec3 x = detail::beside(truth.axis), y = cross(truth.axis, x);
  std::vector<int> levels = detail::levels_of(how.hits, how.kind == kCylinder && !above, random);
  if (how.two_deep) levels = {how.hits - 2, 2};
  double start = random.between(0, D_2PI);
  for (size_t level = 0; level < levels.size(); ++level) {
    for (int i = 0; i < levels[level]; ++i) {
      const double up = height * (static_cast<double>(level) / (levels.size() - 1) - 0.5) +
                        truth.radius * random.between(-how.unsteady, how.unsteady);
      double around = start + D_2PI * i / levels[level] + random.between(-0.25, 0.25);
      Vec3 out = std::cos(around) * x + std::sin(around) * y;
      if (above) {  // within the upper half
        const Vec3 top = detail::unit(Vec3(0, 0, 1) - truth.axis[2] * truth.axis);
        around = (static_cast<double>(i) / (levels[level] - 1) - 0.5) * random.between(1.7, 2.3);
        out = std::cos(around) * top + std::sin(around) * cross(truth.axis, top);
      }
      const Vec3 normal = detail::unit(out + slope * truth.axis);
      const double ball =
          how.other_ball_radius > 0 && random.whole(0, 1) ? how.other_ball_radius : how.ball_radius;
      const double stand_off = random.between(-0.5, 0.5) * truth.form + (inside ? -ball : ball);
      SetPoint hit;
      (middle + up * truth.axis + (truth.radius - up * slope) * out + stand_off * normal)
          .copy_to(hit.xyz);
      detail::pushed_at(how, inside ? normal : -normal, random).copy_to(hit.ijk);
      hit.tip_address = 1;
      hit.diameter_selector = ball != how.ball_radius;
      truth.hits.push_back(hit);
    }
    start += D_PI / levels[level] * random.between(0.5, 1.5);
  }
  if (random.whole(0, 1)) shuffle(truth.hits, random);
  return truth;
}

}  // namespace qt7::reference
