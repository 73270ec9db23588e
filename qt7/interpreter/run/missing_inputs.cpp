#include "qt7/interpreter/run/missing_inputs.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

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

// Another part's alignment, work plane or values would do for none of them.
bool needs_its_values(const Co& co, const OptionRec& option) {
  const int32_t code = co.comm_opt_num;
  return option.kind_letter == 'D' || code == op::kAlignPart || code == op::kAlignRotate ||
         code == op::kRecallFeature || code == op::kFeatureList;
}

}  // namespace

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
    if (!needs_its_values(co, *option)) continue;
    status = kErrNotMeasured;
    return {false, refuse_unmeasured(Measurement::kFeature, name)};
  }
  return {false, checked};
}

}  // namespace qt7
