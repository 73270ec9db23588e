#include "qt7/screens/measure/ways_between_touches.h"

#include <algorithm>
#include <limits>
#include <span>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"

namespace qt7 {
namespace {

// In machine coordinates.
struct Touch {
  MbNode* node = nullptr;
  Vec3 ball, direction;
  bool follows = false;  // the touch before it, directly

  Vec3 begin() const { return ball - vtalk.prehit * direction; }
  Vec3 end() const { return ball - vtalk.retract * direction; }
};

// Not one whose direction was left to the way there.
bool read_touch(pcd& command, Touch& touch) {
  constexpr int kDiameter = 6;
  if (intp_pcd(command, Interpret::kCheck)) return false;
  const Co& co = gm->co;
  if (GetNewUnits(co, 0, kLength, touch.ball.v) || GetNewUnits(co, 3, kNoUnit, touch.direction.v) ||
      normalise(touch.direction))
    return false;
  const AlignRec& part = cv()->part_alignment;
  a_part2mach(touch.ball.v, true, part, touch.ball.v);
  a_part2mach(touch.direction.v, false, part, touch.direction.v);
  if (given(co, kDiameter)) {
    double diameter = co.ar[kDiameter].u.d;
    SystemAxis(kLength, diameter);
    touch.ball = centre_of_our_ball(touch.ball, touch.direction, diameter);
  }
  return true;
}

int read_touches(std::vector<Touch>& touches) {
  const MbNode* before = nullptr;
  for (MbNode* node = buf_mark(kBufFeature); node; before = node, node = node->next) {
    pcd command;
    if (const int error = buf_get_data(command, node->record)) return error;
    if (command.minor != op::kMeasure) continue;
    Touch touch{.node = node, .ball = {}, .direction = {}};
    touch.follows = !touches.empty() && touches.back().node == before;
    if (read_touch(command, touch)) touches.push_back(touch);
  }
  return kOk;
}

bool is_round(int32_t id) {
  return (id & kHasPosition) && (id & (kHasSize | kHasAngle)) && !(id & kHasTwoSizes);
}

Vec3 from_axis(const Vec3& place) {
  Vec3 way = place - Vec3(CurFeat.xyz);
  if (CurFeat.id & kHasDirection) way = way - dot(way, CurFeat.ijk) * Vec3(CurFeat.ijk);
  return way;
}

Vec3 in_frame(const Vec3& place) {
  Vec3 local;
  a_mach2part(place.v, true, featalign, local.v);
  return local;
}

// The frame in which the way turns, and the places that tell on which side. A ball is gone round in
// the plane of the way's ends; from one side to the other over the middle of all touches, for its
// stem is elsewhere.
int place_frame_between(const Vec3& from, const Vec3& to, const std::vector<Touch>& touches,
                        std::vector<Vec3>& places) {
  constexpr double kOpposite = -0.9;
  std::vector<Vec3> known = {from, to};
  Vec3 axis = CurFeat.ijk;
  if (CurFeat.id & kHasDirection) {
    for (const Touch& touch : touches) known.insert(known.end(), {touch.begin(), touch.end()});
  } else {
    const Vec3 begin = from_axis(from), end = from_axis(to);
    axis = cross(begin, end);
    if (dot(begin, end) < kOpposite * length(begin) * length(end)) {
      Vec3 middle;
      for (const Touch& touch : touches) middle = middle - touch.direction;
      axis = cross(begin, middle);
      known.push_back(Vec3(CurFeat.xyz) + middle);
    }
  }
  if (normalise(axis)) return kErrDegenerate;
  if (const int error = place_frame(CurFeat.xyz, axis)) return error;
  for (const Vec3& place : known) places.push_back(in_frame(place));
  return kOk;
}

int learn_move(MbNode& before, const Vec3& local) {
  Vec3 place = in_machine(local, true);
  a_mach2part(place.v, true, cv()->part_alignment, place.v);
  for (double& value : place.v) UserAxis(kLength, value);
  buf_mark_node(before);
  pcd Dt;
  return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsertBeforeMark}, Interpret::kNothing,
                cmd::kMove, op::kMoveProbe, {{}, {place.v, place.v + 3}});
}

// The move that was learned in front of the first touch, or of the feature.
bool read_move_before(const Touch& first, Vec3& place) {
  const MbNode* node = first.node->prev;
  if (node && (node->attributes & kBufFeature)) node = node->prev;
  pcd command;
  if (node) {
    if (buf_get_data(command, node->record)) return false;
  } else {
    const KeptPlace kept;
    Co last;
    read_command_before(std::numeric_limits<int64_t>::max(), last);
    if (last.comm_opt_num != op::kMoveProbe ||
        pcd_new(command, cmd::kMove, op::kMoveProbe, kOneShot, kAllArguments) ||
        pcd_cocpy(command, last, kOk))
      return false;
  }
  if (command.minor != op::kMoveProbe || intp_pcd(command, Interpret::kCheck) ||
      GetNewUnits(gm->co, 0, kLength, place.v))
    return false;
  a_part2mach(place.v, true, cv()->part_alignment, place.v);
  return true;
}

using Way = std::vector<Vec3>(const Vec3& from, const Vec3& to, double radius,
                              std::span<const Vec3> places);

int learn_way(Way way, const Vec3& from, const Touch& next, double radius,
              const std::vector<Touch>& touches) {
  std::vector<Vec3> places;
  if (place_frame_between(from, next.begin(), touches, places)) return kOk;  // they lie in one line
  for (const Vec3& corner : way(in_frame(from), in_frame(next.begin()), radius, places))
    if (const int error = learn_move(*next.node, corner)) return error;
  return kOk;
}

}  // namespace

int learn_ways_between_touches() {
  if (!is_round(CurFeat.id)) return kOk;
  std::vector<Touch> touches;
  if (const int error = read_touches(touches)) return error;
  if (touches.empty() || dot(touches[0].direction, from_axis(touches[0].ball)) > 0) return kOk;
  const auto radius_at = [](const Touch& touch) {
    return length(from_axis(touch.ball)) - probe_radius();
  };
  const Touch& first = touches[0];
  if (Vec3 from; read_move_before(first, from))
    if (const int error = learn_way(way_to_first_touch, from, first, radius_at(first), touches))
      return error;
  for (std::size_t i = 1; i < touches.size(); ++i) {
    const Touch &last = touches[i - 1], &next = touches[i];
    if (!next.follows) continue;
    const double radius = std::max(radius_at(last), radius_at(next));
    if (const int error = learn_way(way_past_touches, last.end(), next, radius, touches))
      return error;
  }
  return kOk;
}

}  // namespace qt7
