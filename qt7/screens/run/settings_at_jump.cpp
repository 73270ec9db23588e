#include "qt7/screens/run/settings_at_jump.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/interpreter/run/commands_ahead.h"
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
  bool units = false, alignment_or_tip = false, nominals = false;
};
Between set_between(int64_t one, int64_t other) {
  Between set;
  const auto [first, last] = std::minmax(one, other);
  const int error = for_each_setting(last, [&](const Co& co, Effect effect) {
    if (co.CommOffset < first) return kOk;
    set.units |= GetComId(co.Command) == cmd::kUnits;
    set.alignment_or_tip |= effect == Effect::kSetsInARun;
    set.nominals |= sets_nominals(co) || co.comm_opt_num == op::kExecSubroutine ||
                    co.comm_opt_num == op::kReportStdPlane;
    return kOk;
  });
  return error ? Between{} : set;
}

// In a loop those of its last turn may count on.
bool nominals_follow_the_text(int64_t position) {
  int64_t last = -1;
  const int error = for_each_setting(position, [&last](const Co& co, Effect) {
    if (sets_nominals(co)) last = co.CommOffset;
    return kOk;
  });
  const auto counts_on = [&](const Loop& loop) {
    return loop.level == SubLevel && last < loop.body && loop.body <= position;
  };
  return !error && settings_follow_the_text(position) &&
         std::ranges::none_of(open_loops(), counts_on);
}

enum class Nominals { kStay, kAsItRan, kByTheText, kUnknown };
Nominals nominals_at(int64_t goal, int64_t stopped_at) {
  const bool is_known_here = ran_judged_by(stopped_at) != nullptr;  // nothing was edited since
  if (goal == stopped_at && is_known_here) return Nominals::kStay;
  if (goal > stopped_at ? ran_on_this_way(goal) : ran_judged_by(goal) != nullptr)
    return Nominals::kAsItRan;
  if (goal > stopped_at && is_known_here && !set_between(stopped_at, goal).nominals)
    return Nominals::kStay;
  return nominals_follow_the_text(goal) ? Nominals::kByTheText : Nominals::kUnknown;
}

int judge_by(const JudgedBy& then) {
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
  const bool inches = counts_inches_at(goal, stopped_at);
  if (set_between(stopped_at, goal).units)
    if (const int error = take_units_above(goal)) return error;
  if (inches != cv()->inch)
    if (const int error = count_lengths_in(inches)) return error;
  switch (nominals_at(goal, stopped_at)) {
    case Nominals::kAsItRan:
      return judge_by(*ran_judged_by(goal));
    case Nominals::kByTheText:
      return judge_by_text_above(goal);
    case Nominals::kStay:
    case Nominals::kUnknown:
      break;
  }
  return kOk;
}

bool counts_inches_at(int64_t goal, int64_t stopped_at) {
  if (goal == stopped_at) return cv()->inch;
  if (const auto ran = ran_in_inches(goal)) return *ran;  // a subroutine may have set it
  if (!set_between(stopped_at, goal).units) return cv()->inch;
  bool inch = level_begins_in_inches();
  const int error = for_each_setting(goal, [&inch](const Co& co, Effect) {
    if (co.comm_opt_num == op::kUnitsInch) inch = true;
    if (co.comm_opt_num == op::kUnitsMm) inch = false;
    return kOk;
  });
  return error ? cv()->inch : inch;
}

StaysAsItIs stays_at_jump(int64_t goal, int64_t stopped_at) {
  return {set_between(stopped_at, goal).alignment_or_tip,
          nominals_at(goal, stopped_at) == Nominals::kUnknown};
}

}  // namespace qt7
