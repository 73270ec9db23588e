#include "qt7/interpreter/run/missing_results.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/settings_at_call.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

bool brings_feature(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && (option->kind_letter == 'D' || option->kind_letter == 'F');
}

void note(Measurement kind, std::string name) {
  if (!name.empty() && fix_feature_name(name) == kOk) note_unmeasured(kind, GetElementName(name));
}

// Its values, if there are any, are those of an earlier turn when this command has made them.
void note_feature(const Co& co) {
  std::string name = co.Label.str();
  if (name.empty() || fix_feature_name(name) != kOk) return;
  name = GetElementName(name);
  note_unmeasured(Measurement::kFeature, name);
  FeatureRec former;
  if (FindNode(name, former) == kOk && read_working_feature(former.FeatOffset, former) == kOk &&
      former.comm_opt_num == co.comm_opt_num && former.CommAddr == co.CommOffset)
    note_unmeasured(Measurement::kValues, name);
}

// What the subroutine would have brought, with the arguments of this call.
void note_results_of_call(Co call) {
  keep_settings_of_caller(false);
  const int level = SubLevel;
  if (GetSubRTL(call) != kOk || SubLevel == level) return;
  note_missing_results_of_level();
  (void)CloseSub(kDropLevelText);
}

// From the read position on, which stays.
template <typename Ends>
void note_while_reading(Ends ends) {
  const KeptPlace kept;
  for (Co next; ReadCoRTL(next) && !ends(next);)
    native_code(next.comm_opt_num) == op::kExecSubroutine ? note_results_of_call(next)
                                                          : note_missing_result(next);
}

// The feature that the argument names, when this run has failed to measure it.
std::string missing_input(const Co& co, const OptionRec& option, int slot) {
  const CoArg& argument = co.ar[slot];
  const ArgRec* record = GetArgRec(option.arguments[slot]);
  if (!record || record->type != 'F' || argument.arg.empty()) return {};
  std::string name = argument.arg.str();
  if (name[0] == '+' || name[0] == '-') name.erase(0, 1);
  name = GetElementName(name);
  return unmeasured(Measurement::kFeature, name) ? name : std::string();
}

bool builds_on_features(int32_t code) {
  return code == op::kAlignPart || code == op::kAlignRotate || code == op::kRecallFeature;
}

}  // namespace

void note_missing_result(const Co& co) {
  const std::string label = co.Label.str(), argument = co.ar[0].arg.str();
  switch (native_code(co.comm_opt_num)) {
    case op::kScanProfile:
    case op::kScanSurface:
      return note(Measurement::kScan, label.empty() ? argument : label);
    case op::kBufferSave:
      return note(Measurement::kStoredHits, argument.empty() ? label : argument);
    case op::kGeomSetpoint:
      return note(Measurement::kStoredHits, label);
    case op::kGeomEmpty:
      return;
  }
  if (!brings_feature(co)) return;
  note_feature(co);
  if (mult_buffer_active()) note(Measurement::kStoredHits, label);
}

void note_missing_results_up_to(std::string_view label) {
  if (is_loop_jump(label)) {
    int inner_loops = 0;
    return note_while_reading([&](const Co& next) {
      const int32_t code = native_code(next.comm_opt_num);
      if (code == op::kLoopStart) ++inner_loops;
      return code == op::kLoopEnd && inner_loops-- == 0;
    });
  }
  int64_t position = 0;
  if (FindLabelRTL(label, position)) return;
  note_while_reading([&](const Co& next) { return next.CommOffset >= position; });
}

void note_missing_results_of_level() {
  note_while_reading([](const Co&) { return false; });
}

NeedsMissing check_for_missing(Co& co, int checked) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (checked != kOk && checked != kErrNoFeature) return {false, checked};
  const int given = option ? std::min<int>(co.num_args_act, option->argument_count) : 0;
  for (int slot = 0; slot < given; ++slot) {
    const std::string name = missing_input(co, *option, slot);
    if (name.empty()) continue;
    int16_t& status = co.ar[slot].ArgError;
    if (option->kind_letter == 'F') return {true, kOk};
    if (co.comm_opt_num == op::kReportFeature) {  // that says so
      status = kOk;
      return {false, checked == kErrNoFeature ? kOk : checked};
    }
    if (!builds_on_features(co.comm_opt_num)) continue;
    status = kErrNotMeasured;
    return {false, refuse_unmeasured(Measurement::kFeature, name)};
  }
  return {false, checked};
}

}  // namespace qt7
