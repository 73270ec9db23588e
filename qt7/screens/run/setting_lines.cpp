#include "qt7/screens/run/setting_lines.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/run/counted_then.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/made_planes.h"
#include "qt7/interpreter/run/settings_at_call.h"
#include "qt7/interpreter/run/startup_settings.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/line_values.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

Effect effect_of(const Co& co) {
  if (co.comm_opt_num == op::kReportFeature || co.comm_opt_num == op::kAlignSave)
    return Effect::kNone;
  switch (GetComId(co.Command)) {
    case cmd::kUnits:
    case cmd::kSetup:
    case cmd::kSystem:
    case cmd::kProbe:
    case cmd::kReport:
      return Effect::kSets;
    case cmd::kA321:
      return co.comm_opt_num == op::kA321Execute ? Effect::kSetsInARun : Effect::kNone;
    case cmd::kAlign:
    case cmd::kCompensate:
    case cmd::kTool:
    case cmd::kControl:
    case cmd::kListing:
    case cmd::kAxisnominal:
    case cmd::kTolrange:
      return Effect::kSetsInARun;
    case cmd::kBranch:
    case cmd::kGoto:
    case cmd::kWhen:
      return Effect::kJumps;
  }
  constexpr int32_t kOthers[] = {op::kExecSubroutine, op::kMergeGetAlignment,
                                 op::kMergeSetAlignment, op::kMergeSetOrigin, op::kMergeState};
  const bool sets = changes_tip(co) || std::ranges::count(kOthers, co.comm_opt_num);
  return sets ? Effect::kSetsInARun : Effect::kNone;
}

int use_configured_units() {
  for (const int code : {int{cmd::kUnits}, int{op::kUnitsAngle}}) {
    Co co;
    if (!GetCurrentSettings(co, code)) return kErrNoHandler;
    if (const int error = carry_out(co)) return error;
  }
  return kOk;
}

}  // namespace

bool changes_tip(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && (option->controller & option_bit::kUpdatesProbe);
}

int for_each_line(int64_t limit, const UseOfLine& use) {
  const KeptPlace kept;
  if (const int error = SetPosRTL(kCommandSection, 0)) return error;
  for (Co co; ReadCoRTL(co) && co.CommOffset < limit && !is_end_command(co.comm_opt_num);)
    if (const int error = use(co, effect_of(co))) return error;
  return ReadErrorRTL();
}

int for_each_setting(int64_t limit, const UseOfLine& use) {
  return for_each_line(limit, [&use](const Co& co, Effect effect) {
    return effect == Effect::kNone ? kOk : use(co, effect);
  });
}

bool settings_follow_the_text(int64_t limit) {
  const int no = for_each_setting(limit, [](const Co& co, Effect effect) {
    const int command = GetComId(co.Command);
    const bool is_known = effect == Effect::kSets
                              ? !names_a_value(co)
                              : effect == Effect::kSetsInARun &&
                                    co.comm_opt_num != op::kExecSubroutine &&
                                    command != cmd::kAxisnominal && command != cmd::kTolrange;
    return is_known ? kOk : 1;
  });
  return no == kOk;
}

int take_planes_above(int64_t position) {
  FollowedPlane planes;
  const int error = for_each_line(position, [&planes](const Co& co, Effect) {
    planes.follow(co);
    return kOk;
  });
  if (error || planes.name.empty()) return error;
  (void)WorkPlane(planes.name);  // perhaps its line hasn't run
  if (UpdateStdPlane(planes.standard.number) == kOk) Tolerance.stdplane = planes.standard;
  (void)UpdateStdPlane(planes.polar.number);
  return kOk;
}

bool has_planes_above(int64_t goal, int64_t stopped_at) {
  const auto exists = [](std::string_view name) {
    FeatureRec plane;  // of an array only a run knows which one
    return name.ends_with(']') || GetFeatData(name, 0, kPlane, plane) == kOk;
  };
  FollowedPlane work_plane;
  PlaneLines made, made_later;
  bool is_chosen_there = false;
  const int error = for_each_line(kBehindEnd, [&](const Co& co, Effect) {
    if (co.CommOffset > goal) return co.CommOffset < stopped_at ? made_later.follow(co) : kOk;
    const bool chosen = work_plane.follow(co);
    if (co.CommOffset < goal) return made.follow(co);
    is_chosen_there = chosen;
    made.last.erase(GetElementName(co.Label));
    return kOk;
  });
  if (error) return false;
  // In the next turn of a loop the lines between make another one.
  const auto stands = [&](const auto& plane) {
    const auto& [name, lines] = plane;
    const bool has_run = lines.position < stopped_at || counted_then(lines.position);
    return !exists(name) ||
           (has_run && is_made_by(name, lines.text) && !made_later.last.contains(name));
  };
  return (is_chosen_there || work_plane.name.empty() || exists(work_plane.name)) &&
         std::ranges::all_of(made.last, stands);
}

int carry_out(Co co) {
  if (const int error = CheckArguments(co, 0)) return error;
  const Handler handler = FindFunc(co);
  return handler ? handler(co, 0) : kErrNoHandler;
}

int count_lengths_in(bool inches) {
  Co co;
  InitNewCo(co, cmd::kUnits, inches ? op::kUnitsInch : op::kUnitsMm, 0);
  return carry_out(co);
}

bool level_begins_in_inches() {
  return SubLevel == 0 ? IntConf(setting::kInch) : inch_outside(SubLevel);
}

// Of those of angles in a subroutine nobody knows any more.
int use_units_at_start() {
  return SubLevel == 0 ? use_configured_units() : count_lengths_in(level_begins_in_inches());
}

int use_settings_at_start() {
  if (const SettingsAtCall* call = settings_at_call()) {
    Tolerance = call->tolerance;
    Misc.msystem = call->msystem;
  } else if (SubLevel == 0) {
    Tolerance = {.values = {}, .stdplane = {}, .lower_sign = Tolerance.lower_sign, .bonus = 0};
    Misc.msystem = 0;
  }
  if (const int error = UpdateStdPlane(Tolerance.stdplane.number)) return error;
  return use_units_at_start();
}

}  // namespace qt7
