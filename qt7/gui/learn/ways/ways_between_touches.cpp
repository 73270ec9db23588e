#include "qt7/gui/learn/ways/ways_between_touches.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/learn/ways/touched_feature.h"
#include "qt7/gui/learn/ways/way_by_hand.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"

namespace qt7 {
namespace {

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
    Touch touch{.node = node};
    touch.follows = !touches.empty() && touches.back().node == before;
    if (read_touch(command, touch)) touches.push_back(touch);
  }
  return kOk;
}

Vec3 in_frame(const Vec3& place) {
  Vec3 local;
  a_mach2part(place.v, true, featalign, local.v);
  return local;
}

Places ball_in_hand(int64_t begin, int64_t end) {
  const Vec3 offset = offset_in_force(cv()->tip.data.xyz);
  Places places = way_clear_of_touches(begin, end);
  for (Vec3& place : places) place = place + offset;
  return places;
}

double highest(const Places& places) {
  double height = cv()->counter_xyz[2];
  for (const Vec3& place : places) height = std::max(height, place[2]);
  return height;
}

// The frame in which the way turns, and the places that tell on which side. A ball is gone round in
// the plane of the way's ends; from one side to the other over the middle of all touches, for its
// stem is elsewhere.
int place_frame_between(const Vec3& from, const Vec3& to, const TouchedFeature& round,
                        std::vector<Vec3>& places) {
  constexpr double kOpposite = -0.9;
  std::vector<Vec3> known = {from, to};
  const Vec3 centre = round.feature.xyz;
  Vec3 axis = round.feature.ijk;
  if (round.feature.id & kHasDirection) {
    for (const Touch& touch : round.touches)
      known.insert(known.end(), {touch.begin(), touch.end()});
  } else {
    const Vec3 begin = from - centre, end = to - centre;
    axis = cross(begin, end);
    if (dot(begin, end) < kOpposite * length(begin) * length(end)) {
      Vec3 middle;
      for (const Touch& touch : round.touches) middle = middle - touch.direction;
      axis = cross(begin, middle);
      known.push_back(centre + middle);
    }
  }
  if (normalise(axis)) return kErrDegenerate;
  if (const int error = place_frame(centre.v, axis)) return error;
  for (const Vec3& place : known) places.push_back(in_frame(place));
  return kOk;
}

using Way = Places(const Vec3& from, const Vec3& to, double radius, std::span<const Vec3> places);

Places way_around(Way way, const TouchedFeature& round, const Vec3& from, const Vec3& to,
                  double radius) {
  Places places;
  if (place_frame_between(from, to, round, places)) return {};  // they lie in one line
  Places corners = way(in_frame(from), in_frame(to), radius, places);
  for (Vec3& corner : corners) corner = in_machine(corner, true);
  return corners;
}

// Around a boss, shaft or ball to the side from which the straight way to there leads off. Empty
// where that way is clear, and where it begins or ends above.
Places way_to_other_side(const TouchedFeature& round, const Vec3& from, const Vec3& to) {
  const auto is_above = [&](const Vec3& place) {
    return round.touches[0].is_crossed(place, place);
  };
  if (!round.stands_up() || is_above(from) || is_above(to) ||
      !leaves_through(round.walls, from, to))
    return {};
  const Vec3 here = round.from_axis(from), there = round.from_axis(to);
  // Close to it, where the machine has been. Further off there may be clamps.
  const double ring =
      std::min({length(round.touches[0].to_axis) + vtalk.retract, length(here), length(there)});
  const Vec3 side = from - here + ring / length(there) * there;
  Places way = way_around(way_past_touches, round, from, side, round.radius_at(round.touches[0]));
  way.push_back(side);
  return way;
}

// Over what was touched here and there, as high as the operator went. Empty where the straight way
// is clear; none where no way is known.
std::optional<Places> way_over(const Vec3& from, const Vec3& to, std::span<const Touch> here,
                               std::span<const Touch> there, double height) {
  const auto is_clear = [&](const Vec3& a, const Vec3& b) {
    return !leaves_through(here, a, b) && !leaves_through(there, b, a);
  };
  if (is_clear(from, to)) return Places();
  const double top = std::max({from[2], to[2], height});
  const Vec3 up = {from[0], from[1], top}, above = {to[0], to[1], top};
  if (!is_clear(up, above) || leaves_through(here, from, up) || leaves_through(there, to, above))
    return std::nullopt;
  Places way;
  if (top > from[2]) way.push_back(up);
  if (top > to[2]) way.push_back(above);
  return way;
}

// No hand goes quite straight. Far from both ends it keeps well away from the part.
void keep_corners(std::span<const Vec3> way, std::span<const Vec3> whole, Places& corners) {
  constexpr double kStraight_mm = 1, kMost_mm = 3, kOfDistance = 0.1;
  if (way.size() < 3) return;
  const auto aside = [&](const Vec3& place) {
    const double to_end = std::min(length(place - whole.front()), length(place - whole.back()));
    return distance_to_leg(place, way.front(), way.back()) /
           std::clamp(kOfDistance * to_end, kStraight_mm, kMost_mm);
  };
  const auto corner = std::ranges::max_element(way, {}, aside);
  if (aside(*corner) <= 1) return;
  const std::size_t at = corner - way.begin();
  keep_corners(way.first(at + 1), whole, corners);
  corners.push_back(*corner);
  keep_corners(way.subspan(at), whole, corners);
}

// To which the way leads there and back: a bore whose hits were thrown away, or a face by mistake.
void leave_out_dead_ends(Places& corners) {
  constexpr double kOpposite = -0.95;
  for (std::size_t i = 1; i + 1 < corners.size();) {
    const Vec3 there = corners[i] - corners[i - 1], back = corners[i + 1] - corners[i];
    if (dot(there, back) < kOpposite * length(there) * length(back)) {
      corners.erase(corners.begin() + i);
      if (i > 1) --i;  // that corner may have led only there
    } else {
      ++i;
    }
  }
}

// From which the hand has come back. No wall fits between two places at which the ball would
// overlap itself.
void leave_out_detours(Places& corners) {
  leave_out_dead_ends(corners);
  for (std::size_t i = 0; i < corners.size(); ++i)
    for (std::size_t back = corners.size() - 1; back > i + 2; --back)
      if (distance_to_leg(corners[i], corners[back - 1], corners[back]) < 2 * probe_radius()) {
        corners.erase(corners.begin() + i + 1, corners.begin() + back);
        break;
      }
}

// Nobody lifts or lowers a probe quite straight. Where the way's first or last leg leads aslant
// over the feature, the run goes straight up or down beside it. False: that leads through it, too.
bool is_left_upwards(std::span<const Touch> touches, const Vec3& from, Places& way,
                     Places::iterator end) {
  const Vec3 corner = end == way.begin() ? way.front() : way.back();
  if (!leaves_through(touches, from, corner)) return true;
  const Vec3 up = {from[0], from[1], corner[2]};
  if (length(corner - up) > up[2] - from[2] || leaves_through(touches, up, corner)) return false;
  way.insert(end, up);
  return true;
}

// The machine may have ended on another side of a boss than the hand, and the corners of a way
// close around it may lead through it. At another height the hand may have gone over it.
Places keep_off(const TouchedFeature& last, const Vec3& from, Places way, const Vec3& to) {
  constexpr double kSameHeight_mm = 5;
  const auto height = [&](const Vec3& place) { return place - last.from_axis(place); };
  way.push_back(to);
  Places clear = {from};
  Vec3 at = from;
  for (const Vec3& corner : way) {
    if (length(height(at) - height(from)) <= kSameHeight_mm)
      for (const Vec3& place : way_to_other_side(last, at, corner)) clear.push_back(place);
    clear.push_back(at = corner);
  }
  leave_out_dead_ends(clear);  // as where the machine has ended, when the hand went up there
  clear.pop_back();
  clear.erase(clear.begin());
  return clear;
}

// As the operator went; none where that wasn't seen.
std::optional<Places> way_of_hand(const TouchedFeature& last, const Vec3& from, const Vec3& to,
                                  std::span<const Touch> there, Places hand) {
  std::span<const Touch> here = last.walls;
  if (hand.empty()) return std::nullopt;
  hand.insert(hand.begin(), from), hand.push_back(to);
  Places way = {from};
  keep_corners(hand, hand, way);
  way.push_back(to);
  leave_out_detours(way);
  way.pop_back();
  way.erase(way.begin());
  const bool goes_around = !way_to_other_side(last, from, way.empty() ? to : way.front()).empty();
  const bool is_free =
      way.empty()
          ? (goes_around || !leaves_through(here, from, to)) && !leaves_through(there, to, from)
          : (is_left_upwards(here, from, way, way.begin()) || goes_around) &&
                is_left_upwards(there, to, way, way.end());
  if (!is_free) return std::nullopt;
  return keep_off(last, from, way, to);
}

// Up to its unsteadiness.
bool went_there(const Places& hand, const Vec3& from, const Places& way, const Vec3& to) {
  constexpr double kUnsteady_mm = 5;
  return std::ranges::all_of(hand, [&](const Vec3& place) {
    double aside = D_EP12;
    const Vec3* last = &from;
    for (const Vec3& corner : way)
      aside = std::min(aside, distance_to_leg(place, *last, corner)), last = &corner;
    return std::min(aside, distance_to_leg(place, *last, to)) <= kUnsteady_mm;
  });
}

// The neat way where the hand went about so. Elsewhere there may be things that nobody has touched.
std::optional<Places> neat_or_by_hand(const std::optional<Places>& neat, const TouchedFeature& last,
                                      const Vec3& from, const Vec3& to,
                                      std::span<const Touch> there, const Places& hand) {
  if (neat && went_there(hand, from, *neat, to)) return neat;
  const auto seen = way_of_hand(last, from, to, there, hand);
  return seen ? seen : neat;
}

// Away from the feature beside which a run stands. The touches of a boss don't tell how high it is,
// so only a move that was learned leads over it.
std::optional<Places> way_from(const TouchedFeature& last, Vec3 from, const Vec3& to, bool is_move,
                               std::span<const Touch> there, double height) {
  std::span<const Touch> here = last.walls;
  Places way;
  if (!is_move) way = way_to_other_side(last, from, to);
  if (!way.empty()) from = way.back(), here = {};
  const auto over = way_over(from, to, here, there, height);
  if (!over) return over;
  way.insert(way.end(), over->begin(), over->end());
  return way;
}

// Also from where a move has led.
std::optional<Places> way_to_feature(const TouchedFeature& feature, const Vec3& from,
                                     const TouchedFeature& last, double height) {
  const Vec3 to = feature.touches[0].begin();
  const bool goes_around = feature.stands_up();
  const auto there = goes_around ? std::span<const Touch>() : feature.walls;
  auto way = way_from(last, from, to, false, there, height);
  if (!way || !goes_around) return way;
  Places above;
  if (!way->empty() && way->back()[0] == to[0] && way->back()[1] == to[1])
    above.push_back(way->back()), way->pop_back();
  const Places around = way_around(way_to_first_touch, feature, way->empty() ? from : way->back(),
                                   to, feature.radius_at(feature.touches[0]));
  const Places& rest = around.empty() ? above : around;
  way->insert(way->end(), rest.begin(), rest.end());
  return way;
}

LearnedValues values_of_move(Vec3 values, bool is_place) {
  a_mach2part(values.v, is_place, cv()->part_alignment, values.v);
  for (double& value : values.v) UserAxis(kLength, value);
  return {{}, {values.v, values.v + 3}};
}

int learn_before(MbNode& node, int command, int32_t code, const LearnedValues& values) {
  buf_mark_node(node);
  pcd Dt;
  return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsertBeforeMark}, Interpret::kNothing,
                command, code, values);
}

// Where there is little room, a run touches from the middle and comes back to there.
int learn_to_touch_from_middle(const std::vector<Touch>& touches, double room) {
  for (std::size_t i = 0; i < touches.size(); ++i) {
    const Touch& touch = touches[i];
    const bool stands_there =
        touch.follows && length(touches[i - 1].end() - touch.begin()) <= room / 4;
    if (stands_there) continue;
    if (const int error =
            learn_before(*touch.node, cmd::kMove, op::kMoveProbe, place_of_move(touch.begin())))
      return error;
  }
  return learn_before(*touches[0].node, cmd::kSetup, op::kSetupPrehit, {{"1", "", "1"}, {}});
}

bool read_move(pcd& command, Vec3& place) {
  if (command.minor != op::kMoveProbe || intp_pcd(command, Interpret::kCheck) ||
      GetNewUnits(gm->co, 0, kLength, place.v))
    return false;
  a_part2mach(place.v, true, cv()->part_alignment, place.v);
  return true;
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
    return read_move(last, place);
  }
  return read_move(command, place);
}

// To its first touch.
std::optional<Places> way_from_start(const PlaceInRun& start, const Vec3& from,
                                     TouchedFeature& feature, double height) {
  const Vec3 to = feature.touches[0].begin();
  TouchedFeature last = last_feature(start);
  Places hand;
  if (start.scales) hand = ball_in_hand(start.when, place_behind(feature.touches[0].node).when);
  last.leave(from, hand);
  std::ranges::reverse(hand);
  feature.leave(to, hand);
  std::ranges::reverse(hand);
  std::optional<Places> neat;
  if (last.touches.empty()) neat = way_to_feature(feature, from, last, from[2]);  // of a move
  if (!neat) neat = way_to_feature(feature, from, last, height);
  return neat_or_by_hand(neat, last, from, to, feature.walls, hand);
}

int learn_ways(TouchedFeature& feature, bool& all_known) {
  const std::vector<Touch>& touches = feature.touches;
  const auto learn = [&](const Touch& next, const std::optional<Places>& way) {
    all_known &= way.has_value();
    for (const Vec3& place : way.value_or(Places()))
      if (const int error =
              learn_before(*next.node, cmd::kMove, op::kMoveProbe, place_of_move(place)))
        return error;
    return int{kOk};
  };

  const Vec3 offset = offset_in_force(cv()->tip.data.xyz);
  PlaceInRun start = place_behind(touches[0].node->prev);
  Vec3 from;
  bool is_known = start.scales || read_move_before(touches[0], from);
  if (!is_known && !start.has_not_run()) {
    const auto [lift, above] = begin_above(start, place_behind(touches[0].node).when);
    is_known = start.scales.has_value();
    if (lift)
      if (const int error = learn_before(*touches[0].node, cmd::kMove, op::kMoveRelative,
                                         distance_of_move(*lift)))
        return error;
    if (above)
      if (const int error = learn(touches[0], Places{*above})) return error;
  }
  if (start.scales && start.when < 0) start.when = last_moment_near(*start.scales);
  if (start.scales) from = *start.scales + offset;
  const double height = highest(ball_in_hand(start.when, moment_of_hand()));
  if (is_known) {
    const auto way = way_from_start(start, from, feature, height);
    if (const int error = learn(touches[0], way)) return error;
  } else {
    all_known = !start.has_not_run();
  }
  for (std::size_t i = 1; i < touches.size(); ++i) {
    const Touch &last = touches[i - 1], &next = touches[i];
    if (!next.follows) continue;
    const double radius = std::max(feature.radius_at(last), feature.radius_at(next));
    const auto way = feature.stands_up()
                         ? way_around(way_past_touches, feature, last.end(), next.begin(), radius)
                         : way_over(last.end(), next.begin(), {&last, 1}, {&next, 1}, height);
    if (const int error = learn(next, way)) return error;
  }
  return kOk;
}

}  // namespace

bool read_move(const Co& stored, Vec3& place) {
  pcd command;
  return stored.comm_opt_num == op::kMoveProbe &&
         pcd_new(command, cmd::kMove, op::kMoveProbe, kOneShot, kAllArguments) == kOk &&
         pcd_cocpy(command, stored, kOk) == kOk && read_move(command, place);
}

bool begins_through_last_feature(const std::vector<Vec3>& way) {
  const PlaceInRun& last = place_behind(buf_current());
  if (!last.scales || last.hits.empty()) return false;
  const Vec3 end = way.empty() ? *last.scales + offset_in_force(cv()->tip.data.xyz) : way.back();
  const KeptPlace kept;
  int64_t old_position = 0;
  if (RewindCoRTL(old_position)) return false;
  bool is_aligned = false;
  Vec3 first;
  for (Co co; ReadCoRTL(co);) {
    const int command = GetComId(co.Command);
    if (command == cmd::kManual || command == cmd::kDone) return false;  // he drives there
    is_aligned |= command == cmd::kAlign;
    if (!read_move(co, first)) continue;
    if (!is_aligned)
      a_mach2part(first.v, true, cv()->part_alignment, first.v);  // the part isn't yet
    return leaves_through(last_feature(last).walls, end, first);
  }
  return false;
}

LearnedValues place_of_move(Vec3 ball) { return values_of_move(ball, true); }
LearnedValues distance_of_move(Vec3 way) { return values_of_move(way, false); }

std::optional<std::vector<Vec3>> way_out(const PlaceInRun& start, const Vec3& to, int64_t when,
                                         bool is_move) {
  const Vec3 from = *start.scales + offset_in_force(cv()->tip.data.xyz);
  TouchedFeature last = last_feature(start);
  Places hand = ball_in_hand(start.when, when);
  const double height = highest(hand);
  last.leave(from, hand);
  const auto neat = way_from(last, from, to, is_move, {}, height);
  return neat_or_by_hand(neat, last, from, to, {}, hand);
}

FirstMoves begin_above(PlaceInRun& start, int64_t until) {
  constexpr double kHigher_mm = 5;
  const Vec3 offset = offset_in_force(cv()->tip.data.xyz);
  Places hand = ball_in_hand(start.when, until);
  const auto height = [](const Vec3& place) { return place[2]; };
  FirstMoves moves;
  auto above = std::ranges::max_element(hand, {}, height);
  if (start.hits.empty()) {
    if (hand.empty() || (*above)[2] < hand.back()[2] + kHigher_mm) return moves;
  } else {
    TouchedFeature last = last_feature(start);
    const Vec3 from = last.touches.back().end();
    start.scales = from - offset;
    const bool leaves_hole = last.leave(from, hand);
    above = leaves_hole ? hand.begin() : std::ranges::max_element(hand, {}, height);
    if (above == hand.end()) return moves;
    const Vec3 lift = leaves_hole ? *above - from : Vec3{0, 0, (*above)[2] - from[2]};
    if (length(lift) < kHigher_mm || leaves_through(last.walls, from, from + lift)) return moves;
    moves.lift = lift;
    start.hits.clear();
  }
  start.scales = *above - offset;
  start.when = until - (hand.end() - above);
  moves.above = *above;
  return moves;
}

int learn_ways_between_touches(bool& all_known) {
  all_known = true;
  TouchedFeature feature{CurFeat, {}};
  if (const int error = read_touches(feature.touches)) return error;
  if (feature.touches.empty()) return kOk;
  feature.find_faces();
  constexpr double kLeastRoom_mm = 1;
  const double room = feature.room();
  if (std::max(vtalk.prehit, vtalk.retract) + kLeastRoom_mm <= room)
    return learn_ways(feature, all_known);

  // At the usual distance it would begin each touch in the opposite wall.
  const KeepMoveSettings keep;
  vtalk.prehit = vtalk.retract = room / 2;
  if (const int error = learn_ways(feature, all_known)) return error;
  if (const int error = learn_to_touch_from_middle(feature.touches, room)) return error;
  note_retract(room / 2);
  return kOk;
}

}  // namespace qt7
