#include "qt7/gui/learn/ways/touched_feature.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/machine.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_ids.h"

namespace qt7 {
namespace {

constexpr double kBentProbe_mm = 3;  // so far into a wall the ball can seem to stand

// If it lies near one.
Vec3 along_part_axis(const Vec3& direction) {
  constexpr double kNear = 0.94;  // 20 degrees
  Vec3 local, axis;
  a_mach2part(direction.v, false, cv()->part_alignment, local.v);
  const int largest = largest_component(local);
  if (std::abs(local[largest]) < kNear) return direction;
  axis[largest] = 1;
  a_part2mach(axis.v, false, cv()->part_alignment, axis.v);
  return axis;
}

// The hand may have come back for another look.
template <typename Here>
void erase_until_last(Places& way, Here is_here) {
  way.erase(way.begin(), std::find_if(way.rbegin(), way.rend(), is_here).base());
}

}  // namespace

bool Touch::is_crossed(const Vec3& from, const Vec3& to) const {
  const double radius = length(to_axis);
  if (radius == 0) return depth(from) <= 0 && depth(to) > 0;
  const auto across = [&](const Vec3& place) {
    const Vec3 way = place - ball - to_axis;
    return way - dot(way, axis) * axis;
  };
  const Vec3 begin = across(from), end = across(to);
  // The next part lies a little elsewhere. A way that begins or ends nearer may still lead past.
  const double nearer = std::min(length(begin), length(end)) - D_EN06;
  return distance_to_leg({}, begin, end) < std::clamp(nearer, radius, radius + vtalk.retract / 2);
}

Vec3 TouchedFeature::from_axis(const Vec3& place) const {
  Vec3 way = place - Vec3(feature.xyz);
  if (feature.id & kHasDirection) way = way - dot(way, feature.ijk) * Vec3(feature.ijk);
  return way;
}

double TouchedFeature::radius_at(const Touch& touch) const {
  return length(from_axis(touch.ball)) - probe_radius();
}

bool TouchedFeature::is_round() const { return has_size() && !(feature.id & kHasTwoSizes); }
bool TouchedFeature::stands_up() const { return is_round() && !is_touched_from_inside(); }

bool TouchedFeature::has_size() const {
  return (feature.id & kHasPosition) && (feature.id & (kHasSize | kHasAngle));
}
bool TouchedFeature::is_touched_from_inside() const {
  return touches.empty() || dot(touches[0].direction, from_axis(touches[0].ball)) > 0;
}

void TouchedFeature::find_faces() {
  for (Touch& touch : touches) {
    Vec3 normal = is_plane(feature.id) ? Vec3(feature.ijk)
                  : is_round()         ? from_axis(touch.ball)
                                       : along_part_axis(touch.direction);
    if (normalise(normal)) normal = touch.direction;
    touch.into_face = dot(normal, touch.direction) < 0 ? -normal : normal;
    if (!stands_up()) continue;
    touch.to_axis = -from_axis(touch.ball);
    if (feature.id & kHasDirection) touch.axis = feature.ijk;
  }
  walls = touches;
}

// Back along the push, to the other side of a bore or cup. Who pushes down into a countersink may
// lean away from its wall, and has endless room.
double TouchedFeature::room_behind(const Touch& touch) const {
  const Vec3 out = from_axis(touch.ball), push = from_axis(touch.direction + feature.xyz);
  const double outwards = dot(out, push);
  return outwards > 0 ? 2 * outwards / dot(push, push) : D_EP12;
}

double TouchedFeature::room() const {
  constexpr double kOpposite = 0.9;
  double room = D_EP12;
  if (stands_up()) return room;
  for (const Touch& touch : touches) {
    if (is_round()) room = std::min(room, room_behind(touch));
    for (const Touch& wall : touches) {
      const double away = -wall.depth(touch.ball);
      if (-dot(touch.into_face, wall.into_face) > kOpposite && away >= 0)
        room = std::min(room, away);
    }
  }
  return room;
}

bool TouchedFeature::leave(const Vec3& from, Places& way) {
  if (leave_along_axis(from, way)) return true;
  erase_until_last(way, [&](const Vec3& place) { return length(place - from) <= vtalk.retract; });
  const double near = vtalk.retract + kBentProbe_mm;
  const auto away = [&](const Vec3& place) { return length(place - from) > near; };
  way.erase(way.begin(), std::ranges::find_if(way, away));
  const bool beside = is_passed_beside(from, way);
  for (Touch& wall : walls) wall.passed_beside = beside;
  return false;
}

// Where the hand comes behind a face, it has gone further aside than up.
bool TouchedFeature::is_passed_beside(const Vec3& from, const Places& way) const {
  for (const Vec3& place : way)
    for (const Touch& touch : touches) {
      if (touch.depth(place) <= kBentProbe_mm) continue;
      const Vec3 along_face = place - from - dot(place - from, touch.into_face) * touch.into_face;
      return std::hypot(along_face[0], along_face[1]) > along_face[2];
    }
  return false;
}

bool TouchedFeature::leave_along_axis(const Vec3& from, Places& way) {
  constexpr double kOut_mm = 1;
  if (touches.empty() || !has_size() || !(feature.id & kHasDirection) || !is_touched_from_inside())
    return false;
  std::vector<Touch> all_round = touches;
  for (Touch touch : touches) {
    touch.ball = touch.ball - 2.0 * from_axis(touch.ball);
    touch.into_face = -touch.into_face;
    all_round.push_back(touch);
  }
  const auto is_beside = [&](const Vec3& place) {
    return std::ranges::any_of(
        all_round, [&](const Touch& wall) { return wall.depth(place) > kBentProbe_mm; });
  };
  const Vec3 axis = feature.ijk;
  const auto level = [&](const Vec3& place) { return dot(place - from, axis); };
  const auto [lowest, highest] = std::ranges::minmax(
      touches | std::views::transform([&](const Touch& touch) { return level(touch.ball); }));
  const auto side = [&](const Vec3& place) {  // 0: among the touches
    return (level(place) > highest + kOut_mm) - (level(place) < lowest - kOut_mm);
  };
  erase_until_last(way, [&](const Vec3& place) { return !side(place) && !is_beside(place); });

  const auto beside = std::ranges::find_if(way, is_beside);
  if (beside == way.begin() || beside == way.end()) return false;
  Vec3& last = beside[-1];
  const int out = side(last);
  last = from + out * std::max(out * level(last), out * level(*beside)) * axis;
  way.erase(way.begin(), beside - 1);
  walls = std::move(all_round);
  // On that side nobody has seen it open.
  walls.push_back({.ball = from + (out < 0 ? highest : lowest) * axis, .into_face = -out * axis});
  return true;
}

TouchedFeature last_feature(const PlaceInRun& place) {
  const Vec3 offset = offset_in_force(cv()->tip.data.xyz);
  TouchedFeature last{place.feature, {}};
  (Vec3(place.feature.xyz) + offset).copy_to(last.feature.xyz);
  for (const SetPoint& hit : place.hits)
    last.touches.push_back({.ball = Vec3(hit.xyz) + offset, .direction = hit.ijk});
  last.find_faces();
  return last;
}

bool leaves_through(std::span<const Touch> touches, const Vec3& from, const Vec3& to) {
  constexpr double kWellAbove_mm = 5;
  double highest = -D_EP12;
  for (const Touch& touch : touches)
    highest = std::max(highest, touch.passed_beside ? D_EP12 : touch.ball[2]);
  return std::min(from[2], to[2]) < highest + kWellAbove_mm &&
         std::ranges::any_of(touches,
                             [&](const Touch& touch) { return touch.is_crossed(from, to); });
}

}  // namespace qt7
