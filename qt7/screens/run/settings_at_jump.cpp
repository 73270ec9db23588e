#include "qt7/screens/run/settings_at_jump.h"

#include <algorithm>
#include <set>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/line_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller_request.h"
#include "qt7/screens/run/setting_lines.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

// It may set something else the next time.
bool calculates(Co co, int effect) {
  return (effect & kRunsOtherLines) ||
         ((effect & kSetsJudging) && (names_a_value(co) || CheckArguments(co, 0) != kOk));
}

bool calculates_between(int64_t first, int64_t goal) {
  bool found = false;
  const int error = for_each_line(goal, [&](const Co& co, int effect) {
    found |= co.CommOffset >= first && calculates(co, effect);
    return kOk;
  });
  return found || error;
}

// In its later turns it has what lines behind the goal have set.
bool enters_loop(int64_t from, int64_t goal) {
  return std::ranges::any_of(open_loops(), [=](const Loop& loop) {
    return loop.level == SubLevel && loop.body > from && loop.body <= goal;
  });
}

// From the last line whose beginning tells what counts behind it.
struct Way {
  BegunLine from;
  FollowedPlane planes = {};
  bool has_planes = false;  // chosen on the way
  bool sets = false;        // anything
  bool is_known = true;
};

// It may have been measured elsewhere since, or turned with the alignment.
bool work_plane_stands(const Way& way) {
  constexpr double kSameDirection = 0.99999;
  if (way.planes.name.ends_with(']')) return true;  // of an array only a run knows which one
  FeatureRec plane;
  if (GetFeatData(way.planes.name, 0, kPlane, plane) != kOk) return false;
  if (way.has_planes) return true;
  const WhatCounts& then = *way.from.counted;
  // The part's own planes come anew with each alignment.
  const bool is_own = plane.comm_opt_num == 0;
  return (is_own || (plane.time == then.work_plane.time &&
                     last_stored(plane.name) == then.work_plane.stored)) &&
         dot(Vec3(plane.ijk), Vec3(then.work_plane.ijk)) > kSameDirection;
}

Way way_to(int64_t goal, int64_t stopped_at) {
  Way way{.from = begun_above(goal)};
  if (way.from.position > stopped_at && calculates_between(stopped_at, way.from.position))
    way.from = begun_above(stopped_at);
  const int64_t from = way.from.position;
  int error = for_each_line(from, [&](const Co& co, int) { return way.planes.follow(co), kOk; });
  way.planes.stands_at(*way.from.counted);

  int effects = 0;
  bool is_calculated = false, chooses_itself = false;
  std::set<std::string> made;  // perhaps otherwise than it stands
  const auto follow = [&](const Co& co, int effect) {
    if (co.CommOffset < from) return kOk;
    if (co.CommOffset == goal) return chooses_itself = FollowedPlane(way.planes).follow(co), kOk;
    const bool is_chosen = way.planes.follow(co);
    way.has_planes |= is_chosen;
    effects |= effect;
    is_calculated |= calculates(co, effect);
    if (co.CommOffset < features_stand_to()) return kOk;
    if (!co.Label.empty()) made.insert(GetElementName(co.Label));
    if (is_chosen && co.comm_opt_num == op::kDone) made.insert(way.planes.name);
    return kOk;
  };
  if (!error) error = for_each_line(std::min(goal, kBehindEnd - 1) + 1, follow);
  way.sets = (effects & kSetsJudging) || way.has_planes;
  const bool has_plane =
      chooses_itself ||
      (!made.contains(GetElementName(without_sign(way.planes.name))) && work_plane_stands(way));
  way.is_known = !error && !is_calculated && !(way.sets && (effects & kJumps)) && has_plane &&
                 !enters_loop(from, goal);
  return way;
}

// One that fails is passed over; the question has said so.
int carry_out_lines(int64_t from, int64_t goal) {
  return for_each_line(goal, [from](const Co& co, int effect) {
    if (co.CommOffset >= from && (effect & kSetsJudging)) (void)carry_out(co);
    return kOk;
  });
}

bool sets_unit(const Co& co) {
  return co.comm_opt_num == op::kUnitsInch || co.comm_opt_num == op::kUnitsMm;
}

// The machine has kept its own. A program may set shorter distances for a narrow bore's hits, and
// the usual ones behind them. Each line counts in the unit that was in force there. A subroutine's
// first lines have the distances of its call.
int take_motion_at(int64_t goal, int64_t stopped_at) {
  const auto [first, last] = std::minmax(goal, stopped_at);
  bool changes = false;
  const auto sets = [](const Co& co) {
    return co.comm_opt_num == op::kSetupMotion && !names_a_value(co);
  };
  const int error = for_each_line(last, [&](const Co& co, int) {
    changes |= co.CommOffset >= first && sets(co);
    return kOk;
  });
  if (error || !changes) return error;
  cv()->inch = begun_above(-1).counted->coordinates.inch;
  if (const auto call = counted_at_call()) {
    vtalk.prehit = call->prehit;
    vtalk.retract = call->retract;
  }
  return for_each_line(goal, [&](const Co& co, int) {
    if (sets(co) || sets_unit(co)) (void)carry_out(co);
    return kOk;
  });
}

}  // namespace

int take_settings_at(int64_t goal, int64_t stopped_at) {
  const Way way = way_to(goal, stopped_at);
  int error = take_motion_at(goal, stopped_at);
  judge_as(*way.from.counted);
  if (!error) error = carry_out_lines(way.from.position, goal);
  // A probe that searches in another plane finds no surface.
  if (!error && way.has_planes) take_planes(way.planes);
  return error;
}

bool counts_inches_at(int64_t goal, int64_t stopped_at) {
  const Way way = way_to(goal, stopped_at);
  bool inches = way.from.counted->coordinates.inch;
  (void)for_each_line(goal, [&](const Co& co, int) {
    if (co.CommOffset < way.from.position) return kOk;
    if (co.comm_opt_num == op::kUnitsInch) inches = true;
    if (co.comm_opt_num == op::kUnitsMm) inches = false;
    return kOk;
  });
  return inches;
}

JumpDoubts doubts_at_jump(int64_t goal, int64_t stopped_at) {
  const Way way = way_to(goal, stopped_at);
  JumpDoubts doubts{.judging = !way.is_known,
                    .others_count = way.sets || !judges_as_now(*way.from.counted)};
  const auto [first, last] = std::minmax(goal, stopped_at);
  (void)for_each_line(last, [&](const Co& co, int effect) {
    doubts.alignment_or_tip |= co.CommOffset >= first && (effect & kSetsAlignment);
    doubts.turns |= co.CommOffset >= first && co.CommOffset != goal && (effect & kTurns);
    return kOk;
  });
  return doubts;
}

}  // namespace qt7
