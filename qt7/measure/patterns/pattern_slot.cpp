// A slot from five points (two on a side, one on the other, one on each end) or six (three on each
// round end).
#include <algorithm>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/measure/sheet/through_sheet.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

struct SlotPoint {
  Vec3 at, direction;    // in the slot's frame: X along its length
  bool on_wall = false;  // else it is the ball's centre when it touches
};

// contact: radius of what touches.
std::vector<SlotPoint> five_points(const SlotShape& slot, double contact, double approach) {
  const double width = slot.width, length = slot.length, end = length / 2 - contact;
  double from_middle = contact <= length / 4 ? 0.1 * length : length / 2 - 1.25 * contact;
  // The sides end where round ends begin. Without sides there it is a square window.
  constexpr double kShortestSide = 0.1;
  if (const double side_end = (length - width) / 2; side_end > kShortestSide)
    from_middle = std::min(from_middle, side_end);
  const bool narrow = width / 2 - contact < approach;
  const double side = narrow ? width / 2 : width / 2 - contact;
  return {{{-from_middle, -side, 0}, {0, -1, 0}, narrow},
          {{from_middle, -side, 0}, {0, -1, 0}, narrow},
          {{0, side, 0}, {0, 1, 0}, narrow},
          {{end, 0, 0}, {1, 0, 0}},
          {{-end, 0, 0}, {-1, 0, 0}}};
}

std::vector<SlotPoint> six_points(const SlotShape& slot, double contact) {
  const double end = slot.length / 2 - contact, side = slot.width / 2 - contact;
  const double round_centre = (slot.length - slot.width) / 2;
  return {{{round_centre, side, 0}, {0, 1, 0}},
          {{end, 0, 0}, {1, 0, 0}},
          {{round_centre, -side, 0}, {0, -1, 0}},
          {{-round_centre, -side, 0}, {0, -1, 0}},
          {{-end, 0, 0}, {-1, 0, 0}},
          {{-round_centre, side, 0}, {0, 1, 0}}};
}

Vec3 approach_of(const SlotPoint& point) { return point.at - vtalk.prehit * point.direction; }

// Beyond the middle the ball would come too near the opposite wall.
void keep_to_own_half(SlotPoint& point, double contact) {
  if (dot(approach_of(point), point.direction) < 0 && !std::exchange(point.on_wall, true))
    point.at = point.at + contact * point.direction;
}

// Two hits on a side give the slot's direction, and with that on the other side its middle line.
int follow_hits(int taken) {
  if (const int error = CheckPoints(taken, 0)) return error;
  const SetPoint* hits = GetPointAddr();
  const Vec3 origin = featalign.origin, normal = in_machine({0, 0, 1}, false);
  const auto in_plane = [&](const Vec3& v) { return v - dot(v, normal) * normal; };
  const Vec3 first = hits[0].xyz, second = hits[1].xyz;
  Vec3 along = in_plane(second - first), shift;
  if (normalise(along) != 0) return kErrDegenerate;
  if (taken == 3) shift = in_plane(0.25 * (first + second) + 0.5 * Vec3(hits[2].xyz) - origin);
  set_frame(origin + shift, along, cross(normal, along), normal);
  return 0;
}

int touch(const std::vector<SlotPoint>& points, bool sheet_metal) {
  const bool follows_hits = sheet_metal && points.size() == 5;
  for (int i = 0; i < std::ssize(points); ++i) {
    if (follows_hits && (i == 2 || i == 3)) {
      if (const int error = follow_hits(i)) return error;
      if (const int error = request_at(approach_of(points[i]), CCFIRSTPREHIT)) return error;
    }
    const bool last = i + 1 == std::ssize(points);
    target(points[i].at);
    in_machine(points[i].direction, false).copy_to(vtalk.ijk);
    if (!last) in_machine(approach_of(points[i + 1]), true).copy_to(vtalk.nextpre);
    vtalk.retmode = last ? 1 : 2;
    if (sheet_metal) SetBallShaft();
    if (const int error = points[i].on_wall ? MEASIT(false) : request(CCMEASMOVE)) return error;
  }
  return 0;
}

}  // namespace

int place_slot(const SlotShape& slot) {
  const double probe = cv()->tip.data.prbdia;
  if (slot.width < probe || slot.length < probe) {
    lprintf(0, "CANNOT MEASURE SLOT: w=%lf l=%lf pd=%lf\n", slot.width, slot.length, probe);
    return kErrProbeTooLarge;
  }
  Vec3 origin = slot.centre, along = slot.along;
  if (proj_lineplane(origin.v, along.v, slot.normal.v, dot(slot.centre, slot.normal)) != 0)
    return kErrDegenerate;
  set_frame(slot.centre, along, cross(slot.normal, along), slot.normal);
  return 0;
}

double slot_approach(const SlotShape& slot) {
  constexpr double kNarrow = 6, kLeastTravel = 3;
  const double half = std::min(slot.width, slot.length) / 2;
  const bool from_middle = half < kNarrow || half < vtalk.retract + probe_radius() + kLeastTravel;
  return from_middle ? half : vtalk.retract;
}

int auto_slot(bool sheet_metal, const SlotShape& slot) {
  if (const int error = place_slot(slot)) return error;
  const double contact = sheet_metal ? contact_radius() : probe_radius();
  std::vector<SlotPoint> points =
      slot.six ? six_points(slot, contact) : five_points(slot, contact, vtalk.prehit);
  PointsRequested = static_cast<int>(points.size());
  // Where the shaft touches, the ball still has to pass the wall.
  const double approach = std::min(slot_approach(slot) + std::max(0.0, probe_radius() - contact),
                                   std::min(slot.width, slot.length) / 2);
  return run_with_distance(approach, [&] {
    for (SlotPoint& point : points) keep_to_own_half(point, contact);
    const Vec3 start = approach_of(points.front());
    if (sheet_metal)
      return through_sheet(start, approach_of(points.back()), [&] { return touch(points, true); });
    if (const int error = free_move_above(start)) return error;
    if (const int error = request_at(start, CCFIRSTPREHIT)) return error;
    return touch(points, false);
  });
}

}  // namespace qt7
