#include "qt7/screens/run/settings_at_jump.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/interpreter/run/counted_then.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/screens/run/setting_lines.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

bool sets_nominals(const Co& co) {
  const int command = GetComId(co.Command);
  return co.comm_opt_num == op::kReportNominal || co.comm_opt_num == op::kReportNomaxes ||
         command == cmd::kAxisnominal || command == cmd::kTolrange;
}

struct Between {
  bool units = false, alignment_or_tip = false;
  bool judging = false;     // what features are judged by: also nominals and planes
  bool calculates = false;  // nominals
};
Between set_between(int64_t one, int64_t other) {
  Between set;
  const auto [first, last] = std::minmax(one, other);
  const int error = for_each_line(last, [&](const Co& co, Effect effect) {
    if (co.CommOffset < first) return kOk;
    const bool units = GetComId(co.Command) == cmd::kUnits, nominals = sets_nominals(co);
    set.units |= units;
    set.alignment_or_tip |= effect == Effect::kSetsInARun;
    const bool runs_a_text =
        co.comm_opt_num == op::kBranchRun || co.comm_opt_num == op::kBranchRuntext;
    set.judging |= units || nominals || runs_a_text || co.comm_opt_num == op::kReportStdPlane ||
                   may_choose_work_plane(co);
    set.calculates |=
        co.comm_opt_num == op::kExecSubroutine || runs_a_text || (nominals && names_a_value(co));
    return kOk;
  });
  return error ? Between{} : set;
}

// In its later turns a loop has what lines behind the position have set.
bool text_tells(int64_t position) {
  const auto is_around = [position](const Loop& loop) {
    return loop.level == SubLevel && loop.body <= position;
  };
  const int jumps_by_error = for_each_line(position, [](const Co& co, Effect) {
    return GetComId(co.Command) == cmd::kOnError ? 1 : kOk;
  });
  return !jumps_by_error && settings_follow_the_text(position) &&
         std::ranges::none_of(open_loops(), is_around);
}

enum class Source { kPresent, kWhenItRan, kText };
struct Decision {
  Source source;
  bool is_known = true;
};
Decision decide(int64_t goal, int64_t stopped_at) {
  if (goal == stopped_at && has_begun()) return {Source::kPresent, !is_in_doubt()};
  const Between between = set_between(stopped_at, goal);
  const bool is_ahead = goal > stopped_at;
  if (const CountedThen* then = counted_then(goal))
    return {Source::kWhenItRan, !then->in_doubt && !(is_ahead && between.calculates)};
  if (is_ahead && has_begun() && !between.judging) return {Source::kPresent, !is_in_doubt()};
  if (text_tells(goal)) return {Source::kText};
  return {Source::kPresent, false};
}

bool inches_at(int64_t goal, int64_t stopped_at, Source source) {
  if (source == Source::kWhenItRan) return counted_then(goal)->inches;
  if (source == Source::kPresent && !set_between(stopped_at, goal).units) return cv()->inch;
  bool inch = level_begins_in_inches();
  const int error = for_each_setting(goal, [&inch](const Co& co, Effect) {
    if (co.comm_opt_num == op::kUnitsInch) inch = true;
    if (co.comm_opt_num == op::kUnitsMm) inch = false;
    return kOk;
  });
  return error ? cv()->inch : inch;
}

int judge_by(const CountedThen& then) {
  const bool found = WorkPlane(then.work_plane) == kOk;  // else it stays
  if (found && dot(Vec3(Misc.refpl.ijk), then.normal) < 0) (void)WorkPlane('-' + then.work_plane);
  Tolerance = then.nominals;
  return UpdateStdPlane(Tolerance.stdplane);
}

int judge_by_text_above(int64_t position) {
  FollowedPlane planes;
  if (const int error = read_planes_above(position, planes)) return error;
  if (!planes.name.empty()) (void)WorkPlane(planes.name);
  const int32_t system = Misc.msystem;
  const PartCoordinates coordinates = present_coordinates();
  int error = use_settings_at_start();
  Misc.msystem = system;
  if (!error)
    error = for_each_setting(position, [](const Co& co, Effect) {
      const bool counts = GetComId(co.Command) == cmd::kUnits || sets_nominals(co);
      return counts ? carry_out(co) : kOk;
    });
  put_back(coordinates);
  const auto standard = std::ranges::find(
      StandList, planes.standard, [](const FeatureRec& plane) { return plane.name.view(); });
  if (standard != std::end(StandList))
    Tolerance.stdplane = static_cast<int32_t>(standard - std::begin(StandList));
  return error ? error : UpdateStdPlane(Tolerance.stdplane);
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
  const bool inches = inches_at(goal, stopped_at, source);
  if (source == Source::kText || set_between(stopped_at, goal).units)
    if (const int error = take_units_above(goal)) return error;
  if (inches != cv()->inch)
    if (const int error = count_lengths_in(inches)) return error;
  doubt_what_counts(!is_known);
  if (source == Source::kWhenItRan) return judge_by(*counted_then(goal));
  if (source == Source::kText) return judge_by_text_above(goal);
  // A probe that searches in another plane finds no surface.
  return goal == stopped_at || is_known ? kOk : take_work_plane_above(goal);
}

bool counts_inches_at(int64_t goal, int64_t stopped_at) {
  return inches_at(goal, stopped_at, decide(goal, stopped_at).source);
}

JumpDoubts doubts_at_jump(int64_t goal, int64_t stopped_at) {
  return {set_between(stopped_at, goal).alignment_or_tip, !decide(goal, stopped_at).is_known};
}

}  // namespace qt7
