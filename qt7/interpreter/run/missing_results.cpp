#include "qt7/interpreter/run/missing_results.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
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

constexpr int kNameRoom = 25;

using Result = std::pair<Measurement, std::string>;
using Results = std::vector<Result>;

bool was_made_by(const Co& co, const std::string& name) {
  FeatureRec feature;
  return FindNode(name, feature) == kOk &&
         read_working_feature(feature.FeatOffset, feature) == kOk &&
         feature.comm_opt_num == co.comm_opt_num && feature.CommAddr == co.CommOffset;
}

// The outermost loop leads from part to part. Without one: ever.
bool has_come_in_turn(const std::string& name) {
  const std::vector<Loop>& loops = open_loops();
  return last_stored(name) > (loops.empty() ? 0 : loops.front().stored_before_turn);
}
bool is_of_earlier_turn(const std::string& name) {
  return !open_loops().empty() && !has_come_in_turn(name);
}

// Empty when it has none, or none that the present values make.
std::string present_name(std::string name) {
  return name.empty() || fix_feature_name(name) ? std::string() : GetElementName(name);
}

// With the arguments of this call, but whichever index.
std::string label_of(const Co& co) {
  std::string label = co.Label.str();
  return FixSubArg(label, kNameRoom) ? std::string() : label;
}

std::string array_of(std::string_view name) {
  return std::string(name.substr(0, name.find_first_of("[.")));
}

bool is_element(std::string_view name) { return name.find('[') != name.npos; }

// A feature that is defined by plain numbers.
bool is_constant(const Co& co) {
  const int32_t code = co.comm_opt_num;
  const OptionRec* option = GetOptId(code);
  const bool defines = code >= op::kDefinePoint && code <= op::kDefineSlot;
  if (!option || (!defines && code != op::kFeatureSet)) return false;
  for (int slot = 0; slot < std::min<int>(co.num_args_act, option->argument_count); ++slot) {
    const ArgRec* record = GetArgRec(option->arguments[slot]);
    const bool is_word = record && record->type == 'S';
    if (!is_word &&
        co.ar[slot].arg.view().find_first_not_of("0123456789.+-*/()") != std::string_view::npos)
      return false;
  }
  return true;
}

void define(Co co) {
  const KeptExplanation explanation;
  const FeatureRec current = CurFeat;
  if (CheckArguments(co, kExecute) == kOk) (void)FindFunc(co)(co, 0);
  CurFeat = current;
}

void add_new_elements(const Co& co, Results& results) {
  if (const std::string label = label_of(co); is_element(label))
    results.emplace_back(Measurement::kFeature, array_of(label) + "[]");
}

Results results_of(const Co& co) {
  const std::string label = co.Label.str(), argument = co.ar[0].arg.str();
  Results results;
  const auto add = [&results](Measurement kind, const std::string& name) {
    if (std::string present = present_name(name); !present.empty())
      results.emplace_back(kind, std::move(present));
  };
  switch (native_code(co.comm_opt_num)) {
    case op::kScanProfile:
    case op::kScanSurface:
      add(Measurement::kScan, label.empty() ? argument : label);
      return results;
    case op::kBufferSave:
      add(Measurement::kStoredHits, argument.empty() ? label : argument);
      return results;
    case op::kGeomSetpoint:
      add(Measurement::kStoredHits, label);
      return results;
    case op::kGeomEmpty:
      return results;
  }
  if (!brings_feature(co)) return results;
  // Of a rougher measurement on this part the values stay.
  const std::string name = present_name(label);
  add(Measurement::kFeature, label);
  if (was_made_by(co, name) || is_of_earlier_turn(name)) add(Measurement::kValues, label);
  if (mult_buffer_active()) add(Measurement::kStoredHits, label);
  add_new_elements(co, results);
  return results;
}

void note(const Results& results) {
  for (const auto& [kind, name] : results) note_unmeasured(kind, name);
}

bool is_measured_element(const Co& co) {
  const std::string name = present_name(co.Label.str());
  return is_element(name) && was_made_by(co, name) && !is_of_earlier_turn(name);
}

bool is_call(const Co& co) { return native_code(co.comm_opt_num) == op::kExecSubroutine; }

bool is_conditional(const Co& co) {
  return co.comm_opt_num == op::kBranchRun || co.comm_opt_num == op::kBranchRuntext;
}

// A BRANCH/RUN becomes its command.
void take_command(Co& co) {
  std::string line;
  if (is_conditional(co) && GetStringArg(co, 3, line) == kOk) (void)command_in_text(line, co);
}

// Reads in the subroutine, with the arguments of this call.
template <typename Read>
void in_subroutine(Co call, Read read) {
  keep_settings_of_caller(false);
  const int level = SubLevel;
  if (GetSubRTL(call) != kOk || SubLevel == level) return;
  read();
  (void)CloseSub(kDropLevelText);
}

}  // namespace

void note_missing_result(const Co& co) { note(results_of(co)); }

void PassedOver::to_end_of_level() { follow(kEver, false); }

void PassedOver::to_label(std::string_view label) {
  int64_t position = 0, here = 0;
  if (is_loop_jump(label)) return follow(kEver, true);
  if (FindLabelRTL(label, position) || GetPosRTL(kCommandSection, false, here)) return;
  if (position > here) return follow(position, false);
  // The next try may be given up. What follows is missing until it is measured after all, unless an
  // earlier try has brought it on this part.
  follow(kEver, false);
  if (!open_loops().empty())
    std::erase_if(results_, [](const Result& result) { return has_come_in_turn(result.second); });
  std::erase_if(constants_,
                [](const Co& co) { return has_come_in_turn(GetElementName(co.Label)); });
}

void PassedOver::to_line(int64_t from, int64_t goal) {
  const KeptPlace place;
  if (SetPosRTL(kCommandSection, from)) return;
  follow(goal, false);
  const auto stays = [](const std::string& name) { return !is_of_earlier_turn(name); };
  std::erase_if(results_, [&](const Result& result) { return stays(result.second); });
  std::erase_if(constants_, [&](const Co& co) { return stays(GetElementName(co.Label)); });
}

void PassedOver::note() const {
  qt7::note(results_);
  // FEATURE/SET may change one value of a missing feature, which stays missing.
  for (const Co& constant : constants_) {
    const bool is_whole = constant.comm_opt_num != op::kFeatureSet;
    if (is_whole || !unmeasured(Measurement::kFeature, GetElementName(constant.Label)))
      define(constant);
  }
}

void PassedOver::forget_turn() {
  results_.clear();
  constants_.clear();
}

void PassedOver::follow(int64_t end, bool only_turn) {
  const KeptPlace place;
  const KeptExplanation explanation;
  std::vector<Loop> loops;
  std::ranges::copy_if(open_loops(), std::back_inserter(loops),
                       [](const Loop& loop) { return loop.level == SubLevel; });
  int not_begun = 0;
  for (Co next; ReadCoRTL(next) && next.CommOffset < end;) {
    const int32_t code = native_code(next.comm_opt_num);
    if (code == op::kLoopStart) {
      ++not_begun;
    } else if (code == op::kLoopEnd && not_begun > 0) {
      --not_begun;
    } else if (code == op::kLoopEnd) {
      if (!loops.empty()) end_loop(loops.back(), next.CommOffset);
      if (!loops.empty()) loops.pop_back();
      if (only_turn) return;
    } else if (not_begun > 0) {  // for all of its turns
      take_command(next);
      add(next);
      add_former(next, kEver);
    } else if (!is_conditional(next) || comparison_holds(next) != 0) {
      const int64_t here = next.CommOffset;
      take_command(next);
      jump(next, here);
      if (keeps_coordinates_ && is_constant(next))
        add_constant(next);
      else
        add(next);
    }
  }
}

void PassedOver::jump(const Co& co, int64_t from) {
  const int32_t code = native_code(co.comm_opt_num);
  const bool compares = code == op::kBranchTest || code == op::kBranchText;
  if (code != op::kGoto && !(compares && comparison_holds(co) > 0)) return;
  const std::string label = co.ar[compares ? 3 : 0].arg.str();
  int64_t position = 0;
  if (is_loop_jump(label))
    (void)CountCommands(op::kLoopEnd, false);
  else if (FindLabelRTL(label, position) == kOk && position > from)
    (void)SetPosRTL(kCommandSection, position);
  else if (values_have_ended_)
    forget_turn();
}

void PassedOver::end_loop(const Loop& loop, int64_t end) {
  if (values_have_ended_) forget_turn();
  const KeptPlace place;
  if (SetPosRTL(kCommandSection, loop.body)) return;
  for (Co line; ReadCoRTL(line) && line.CommOffset < end;) add_former(line, loop.stored_before);
}

// N = N + 1, and BORE[N] is the next one.
void PassedOver::count_on(const Co& co) {
  constexpr int kLongestSum = 200;
  if (co.comm_opt_num != op::kNumberAssignment) return;
  const std::string name = present_name(co.Label.str());
  std::string sum;
  double present = 0, next = 0;
  if (!read_variable(name, present) || GetQuotedString(co.txt, sum) != kOk) return;
  if (fix_feature_name(sum, kLongestSum) || expr(sum, next) != kOk) return;
  if (change_variable(name, next)) present_.emplace_back(name, present);
}

PassedOver::~PassedOver() {
  for (; !present_.empty(); present_.pop_back())
    (void)change_variable(present_.back().first, present_.back().second);
}

void PassedOver::add(const Co& co) {
  if (is_call(co)) return in_subroutine(co, [this] { follow(kEver, false); });
  count_on(co);
  const int command = GetComId(co.Command);
  if (command == cmd::kAlign || command == cmd::kUnits) keeps_coordinates_ = false;
  if (values_have_ended_ && is_measured_element(co)) return;
  for (Result& result : results_of(co)) {  // also of what was a constant until then
    std::erase_if(constants_,
                  [&](const Co& constant) { return constant.Label.view() == result.second; });
    results_.push_back(std::move(result));
  }
}

void PassedOver::add_constant(Co co) {
  std::string label = co.Label.str();
  if (fix_feature_name(label)) return;
  co.Label = label;
  constants_.push_back(co);
}

// What the command has brought until then, under whichever index.
void PassedOver::add_former(const Co& co, int64_t stored_before) {
  if (is_call(co))
    return in_subroutine(co, [&] {
      for (Co line; ReadCoRTL(line);) add_former(line, stored_before);
    });
  const std::string array = brings_feature(co) ? array_of(label_of(co)) : std::string();
  if (array.empty()) return;
  if (!values_have_ended_) add_new_elements(co, results_);
  std::vector<std::string> former;
  for_each_feature([&](const NamedFeature& feature) {
    if (feature.stored <= stored_before && array_of(feature.name) == array)
      former.emplace_back(feature.name);
  });
  for (const std::string& element : former)
    if (was_made_by(co, element))
      for (const Measurement kind : {Measurement::kFeature, Measurement::kValues})
        results_.emplace_back(kind, element);
}

}  // namespace qt7
