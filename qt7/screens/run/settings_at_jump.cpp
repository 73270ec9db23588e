#include "qt7/screens/run/settings_at_jump.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/counted_then.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/line_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/screens/run/setting_lines.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

bool counts_for_reports(const Co& co) {
  const int command = GetComId(co.Command);
  if (command == cmd::kUnits || command == cmd::kSystem || command == cmd::kAxisnominal ||
      command == cmd::kTolrange)
    return true;
  constexpr int32_t kSettings[] = {op::kReportNominal, op::kReportNomaxes, op::kReportStdPlane,
                                   op::kReportFormat, op::kReportGlobal};
  return std::ranges::count(kSettings, co.comm_opt_num) != 0;
}

bool runs_other_lines(const Co& co) {
  return co.comm_opt_num == op::kExecSubroutine || co.comm_opt_num == op::kBranchRun ||
         co.comm_opt_num == op::kBranchRuntext;
}

// Without a feature it sets the axes of later reports.
bool sets_axes(const Co& co) {
  return co.comm_opt_num == op::kReportFeature && co.ar[0].arg.empty();
}

bool fails(Co co) { return CheckArguments(co, 0) != kOk; }

struct Between {
  bool units = false, planes = false, formats = false, alignment_or_tip = false;
  bool judging = false;     // any of what features are measured and judged by
  bool jumps = false;       // perhaps over it
  bool calculates = false;  // it, perhaps otherwise the next time
};
Between set_between(int64_t one, int64_t other) {
  Between set;
  FollowedPlane planes;
  const std::string work_plane = signed_name(Misc.refpl);
  const auto [first, last] = std::minmax(one, other);
  const int error = for_each_line(last, [&](const Co& co, Effect effect) {
    const bool chosen =
        planes.follow(co) && (planes.name != work_plane || planes.standard != Tolerance.stdplane);
    if (co.CommOffset < first) return kOk;
    const bool sets = counts_for_reports(co);
    set.units |= GetComId(co.Command) == cmd::kUnits;
    set.planes |= chosen || co.comm_opt_num == op::kReportStdPlane;
    set.formats |= sets_axes(co) || co.comm_opt_num == op::kReportFormat ||
                   co.comm_opt_num == op::kReportGlobal;
    set.alignment_or_tip |= effect == Effect::kSetsInARun;
    set.judging |= chosen || sets || runs_other_lines(co) || sets_axes(co);
    set.jumps |= effect == Effect::kJumps;
    set.calculates |=
        runs_other_lines(co) || sets_axes(co) || (sets && (names_a_value(co) || fails(co)));
    return kOk;
  });
  return error ? Between{} : set;
}

// In its later turns a loop has what lines behind the position have set.
bool text_tells(int64_t position) {
  const auto is_around = [position](const Loop& loop) {
    return loop.level == SubLevel && loop.body <= position;
  };
  const int may_go_elsewhere = for_each_line(position, [](const Co& co, Effect) {
    const bool may = GetComId(co.Command) == cmd::kOnError || (counts_for_reports(co) && fails(co));
    return may ? 1 : kOk;
  });
  return !may_go_elsewhere && settings_follow_the_text(position) &&
         std::ranges::none_of(open_loops(), is_around);
}

// It may have been measured elsewhere since, or turned with the alignment.
bool stands_as_then(const CountedThen& then) {
  constexpr double kSameDirection = 0.99999;
  FeatureRec plane;
  // The part's own planes come anew with each alignment.
  return GetFeatData(then.work_plane, 0, kPlane, plane) == kOk &&
         (plane.comm_opt_num == 0 || plane.time == then.made_at) &&
         dot(Vec3(plane.ijk), then.normal) > kSameDirection;
}

enum class Source { kPresent, kLinesBetween, kWhenItRan, kLinesAbove };
struct Decision {
  Source source;
  bool is_known = true;
};
Decision decide(int64_t goal, int64_t stopped_at) {
  if (goal == stopped_at && has_begun()) return {Source::kPresent};
  const Between between = set_between(stopped_at, goal);
  const bool is_ahead = goal > stopped_at;
  if (is_ahead && has_begun() && !(between.judging && (between.jumps || between.calculates)))
    return {Source::kLinesBetween, has_planes_above(goal, stopped_at)};
  if (const CountedThen* then = counted_then(goal))
    return {Source::kWhenItRan, !then->in_doubt && !between.formats &&
                                    !(is_ahead && between.calculates) && stands_as_then(*then) &&
                                    has_planes_above(goal, stopped_at)};
  if (text_tells(goal))
    return {Source::kLinesAbove, !between.formats && has_planes_above(goal, stopped_at)};
  return {Source::kPresent, false};
}

bool inches_at(int64_t goal, int64_t stopped_at, Source source) {
  if (source == Source::kWhenItRan) return counted_then(goal)->inches;
  if (source != Source::kLinesAbove && !set_between(stopped_at, goal).units) return cv()->inch;
  bool inch = level_begins_in_inches();
  const int error = for_each_setting(goal, [&inch](const Co& co, Effect) {
    if (co.comm_opt_num == op::kUnitsInch) inch = true;
    if (co.comm_opt_num == op::kUnitsMm) inch = false;
    return kOk;
  });
  return error ? cv()->inch : inch;
}

int judge_by(const CountedThen& then) {
  (void)WorkPlane(then.work_plane);  // one that is gone stays
  Tolerance = then.nominals;
  Misc.msystem = then.system;
  return UpdateStdPlane(Tolerance.stdplane.number);
}

// Those of the lines from `first` on.
int carry_out_lines(int64_t first, int64_t goal, bool planes_change) {
  const int error = for_each_setting(goal, [first](const Co& co, Effect) {
    // One that fails is passed over; the question has said so.
    if (co.CommOffset >= first && counts_for_reports(co)) (void)carry_out(co);
    return kOk;
  });
  return error || !planes_change ? error : take_planes_above(goal);
}

int carry_out_lines_above(int64_t goal) {
  const int error = use_settings_at_start();
  return error ? error : carry_out_lines(0, goal, true);
}

int take_units_above(int64_t position) {
  if (const int error = use_units_at_start()) return error;
  return for_each_setting(position, [](const Co& co, Effect) {
    return GetComId(co.Command) == cmd::kUnits ? carry_out(co) : kOk;
  });
}

}  // namespace

int take_settings_at(int64_t goal, int64_t stopped_at) {
  const auto [source, is_known] = decide(goal, stopped_at);
  if (goal == stopped_at && source == Source::kPresent && is_known) return kOk;
  const Between between = set_between(stopped_at, goal);
  if (source == Source::kLinesBetween) {
    if (!is_known) doubt_what_counts(true);
    return carry_out_lines(stopped_at, goal, between.planes);
  }
  doubt_what_counts(!is_known);
  if (source == Source::kLinesAbove) return carry_out_lines_above(goal);
  const bool inches = inches_at(goal, stopped_at, source);
  if (between.units)
    if (const int error = take_units_above(goal)) return error;
  if (inches != cv()->inch)
    if (const int error = count_lengths_in(inches)) return error;
  if (source == Source::kWhenItRan) return judge_by(*counted_then(goal));
  // A probe that searches in another plane finds no surface.
  return goal == stopped_at ? kOk : take_planes_above(goal);
}

bool counts_inches_at(int64_t goal, int64_t stopped_at) {
  return inches_at(goal, stopped_at, decide(goal, stopped_at).source);
}

JumpDoubts doubts_at_jump(int64_t goal, int64_t stopped_at) {
  return {set_between(stopped_at, goal).alignment_or_tip, !decide(goal, stopped_at).is_known};
}

}  // namespace qt7
