#include "qt7/interpreter/run/slips.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdlib>
#include <sstream>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/run/explain_failure.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_calls.h"

namespace qt7 {
namespace {

// Only a run knows what "@NAME" and "$1" stand for.
bool is_plain(const CoArg& argument) {
  return argument.ArgKind == kPlainArgument && !argument.arg.empty() &&
         argument.arg.view().find_first_of("@$") == std::string_view::npos;
}

bool is_text(const Co& co) {
  return co.comm_opt_num == op::kComment || co.comm_opt_num == op::kKeptLine;
}

// Empty ones at the end do no harm.
int arguments_behind_name(const Co& call) {
  int count = std::min(call.num_args_act, kMaxArguments);
  while (count > 1 && call.ar[count - 1].ArgKind == kPlainArgument &&
         call.ar[count - 1].arg.empty())
    --count;
  return std::max(count - 1, 0);
}

std::string explanation(const Slip& slip) {
  forget_explanation();
  error_about(slip.code, slip.subject);
  explain_failure(slip.co, slip.code, slip.code);
  const std::string text = explained_error(slip.code);
  forget_explanation();
  return text;
}

// The settings of a device that isn't open are kept for it.
struct DeviceSlots {
  int32_t option;
  int first, last;
};
constexpr DeviceSlots kDeviceSlots[] = {{op::kFileConfigure, 5, 5},
                                        {op::kReportFormat, 2, 2},
                                        {op::kReportColors, 0, 0},
                                        {op::kReportGlobal, 0, 3},
                                        {op::kReportAuto, 0, 3}};

// Only a run opens the libraries that a program names, but its calls mean their subroutines.
std::vector<Library> named_libraries(std::vector<Co>& commands) {
  std::vector<Library> libraries;
  for (Co& co : commands) {
    const OptionRec* option = GetOptId(co.comm_opt_num);
    const ArgRec* places = option ? GetArgRec(option->arguments[1]) : nullptr;
    std::string file, path;
    Library library;
    if (places && GetStringArg(co, 2, file, kPlainText) == kOk &&
        library_path(switch_index(co.ar[1].arg, *places), file, path) == kOk &&
        OpenLibRTL(co.ar[0].arg, path, library) == kOk)
      libraries.push_back(std::move(library));
  }
  return libraries;
}

bool may_jump(int32_t option) {
  return (option >= op::kWhenEq && option <= op::kWhenLe) ||
         std::ranges::count(std::array{op::kGoto, op::kBranchTest, op::kBranchText, op::kBranchRun,
                                       op::kBranchRuntext, op::kMemoryBitTest, op::kMemoryByteTest,
                                       op::kSignalIfbit, op::kSignalIfbyte},
                            option) != 0;
}

}  // namespace

void SlipSearch::add(Slip slip, int code, std::string explanation) {
  slip.code = code;
  slip.explanation = std::move(explanation);
  found_.push_back(std::move(slip));
}

void SlipSearch::add_argument(Slip slip, int slot, int code, std::string subject) {
  slip.co.ar[slot].ArgError = static_cast<int16_t>(code);
  slip.subject = std::move(subject);
  add(std::move(slip), code, {});
}

void SlipSearch::look_at(const Co& co, const std::string& line, int line_number) {
  if (is_text(co)) return;
  const Slip here{
      co, line.substr(0, line.find_last_not_of("\r\n") + 1), line_number, within_, 0, {}, {}};
  if (const JoinedNumbers joined = joined_numbers(line); !joined.text.empty())
    add_argument(here, joined.slot, kErrExpression, joined.text);
  const int32_t option = native_code(co.comm_opt_num);
  if (option == op::kLoopStart) open_loops_.push_back(here);
  if (option == op::kLoopEnd && !open_loops_.empty()) open_loops_.pop_back();
  if (option == op::kExecSubroutine) calls_.push_back(here);
  if (option == op::kLibraryOpen && within_.empty()) opened_libraries_.push_back(co);
  if (!co.Label.empty() || option == op::kLoopStart || option == op::kLoopEnd || may_jump(option))
    steps_.push_back({option, co.Label.str(), line, line_number, {}});
  look_at_axes(here);
  look_at_devices(here);
}

void SlipSearch::look_at_axes(const Slip& here) {
  const OptionRec* option = GetOptId(here.co.comm_opt_num);
  if (!option) return;
  for (int slot = 0; slot < std::min<int>(here.co.num_args_act, option->argument_count); ++slot) {
    const ArgRec* record = GetArgRec(option->arguments[slot]);
    const CoArg& argument = here.co.ar[slot];
    if (!record || record->field_letter != 'a' || !is_plain(argument) || argument.arg == "0")
      continue;
    const std::string letters = argument.arg.str();
    const std::size_t wrong = letters.find_first_not_of(kReportAxes);
    if (wrong != letters.npos) add_argument(here, slot, kErrNoSuchValue, letters.substr(wrong, 1));
  }
}

void SlipSearch::look_at_devices(const Slip& here) {
  const Co& co = here.co;
  for (const DeviceSlots& slots : kDeviceSlots)
    for (int slot = slots.first; slots.option == co.comm_opt_num && slot <= slots.last; ++slot)
      if (slot < co.num_args_act && is_plain(co.ar[slot])) devices_set_.emplace_back(here, slot);
  const bool opens = co.comm_opt_num == op::kFileOpen || co.comm_opt_num == op::kPrinterRedirect;
  const bool runs_text = co.comm_opt_num == op::kBranchRun || co.comm_opt_num == op::kBranchRuntext;
  if (runs_text || (opens && !is_plain(co.ar[0]))) opens_others_ = true;
  // A subroutine may open what it is told to.
  if (opens || native_code(co.comm_opt_num) == op::kExecSubroutine)
    for (const CoArg& argument : co.ar) opened_.insert(argument.arg.str());
}

void SlipSearch::find_targets() {
  for (Step& step : steps_)
    for (std::size_t i = 0; may_jump(step.option) && i < steps_.size(); ++i)
      if (!steps_[i].label.empty() && mentions(step.line, steps_[i].label))
        step.targets.push_back(i);
}

// Whether a way through the program leads from the loop's start to an end that is its own. Jumps
// may lead there from several starts, and backwards.
bool SlipSearch::may_end(const Slip& loop) const {
  constexpr int kDeepest = 20;
  const auto start = std::ranges::find(steps_, loop.line_number, &Step::line_number);
  std::vector<std::pair<std::size_t, int>> ahead = {{start - steps_.begin() + 1, 1}};
  std::set<std::pair<std::size_t, int>> known;  // steps, and how many loops are open there
  while (!ahead.empty()) {
    const auto [at, open] = ahead.back();
    ahead.pop_back();
    if (at >= steps_.size() || open > kDeepest || !known.insert({at, open}).second) continue;
    const Step& step = steps_[at];
    const int open_behind = open + (step.option == op::kLoopStart) - (step.option == op::kLoopEnd);
    if (open_behind == 0) return true;
    for (const std::size_t target : step.targets) ahead.emplace_back(target, open);
    if (step.option != op::kGoto || step.targets.empty()) ahead.emplace_back(at + 1, open_behind);
  }
  return false;
}

void SlipSearch::close_loops() {
  if (!open_loops_.empty()) find_targets();
  std::erase_if(open_loops_, [this](const Slip& loop) { return may_end(loop); });
  steps_.clear();
  if (open_loops_.empty()) return;
  SOSErrorCmdRTL(cmd::kLoop, op::kLoopEnd, kErrNoEnd, 98);
  for (Slip& loop : std::exchange(open_loops_, {}))
    add(std::move(loop), kErrNoEnd, GetError(kErrNoEnd));
}

const SlipSearch::Subroutine& SlipSearch::look_through(const std::string& name) {
  const auto [entry, is_new] = subroutines_.try_emplace(name);
  Subroutine& subroutine = entry->second;
  if (!is_new) return subroutine;
  within_ = name;
  const auto look = [&](const Co& co) {
    std::string text, line;
    if (is_text(co) || command_text(co, text)) return;
    for (std::size_t at = text.find('$'); at != text.npos; at = text.find('$', at + 1)) {
      const std::string digits = text.substr(at + 1, 2);
      if (digits.empty() || !std::isdigit(static_cast<unsigned char>(digits[0]))) continue;
      const int number = std::atoi(digits.c_str());
      subroutine.takes_any_number |= number == 0;
      subroutine.arguments = std::max(subroutine.arguments, number);
    }
    BuildFullCmdNoPad(co, line);
    look_at(co, line.substr(std::min(line.find_first_not_of(' '), line.size())), co.Lineno);
  };
  subroutine.is_known = read_subroutine(name, look);
  close_loops();
  // Which of the libraries is open at a call is known to the run alone.
  for (const Library& library : libraries_) {
    subroutine.is_known |= read_subroutine(name, look, &library);
    close_loops();
  }
  within_.clear();
  return subroutine;
}

void SlipSearch::judge_calls() {
  for (std::size_t i = 0; i < calls_.size(); ++i) {  // each subroutine may add some
    const Slip call = calls_[i];
    const Subroutine subroutine =
        is_plain(call.co.ar[0]) ? look_through(call.co.ar[0].arg.str()) : Subroutine();
    if (!subroutine.is_known) opens_others_ = true;
    if (!subroutine.is_known || subroutine.takes_any_number) continue;
    if (arguments_behind_name(call.co) > subroutine.arguments)
      add(call, kErrTooManyArguments, too_many_arguments(1 + subroutine.arguments));
  }
}

void SlipSearch::judge_devices() {
  if (opens_others_) return;
  for (const auto& [setting, slot] : devices_set_) {
    const std::string name = setting.co.ar[slot].arg.str();
    if (!opened_.contains(name) && !is_fixed_device(name))
      add_argument(setting, slot, kErrNotOpen, name);
  }
}

std::vector<Slip> SlipSearch::finish() {
  libraries_ = named_libraries(opened_libraries_);
  close_loops();
  judge_calls();
  judge_devices();
  for (Slip& slip : found_)
    if (slip.explanation.empty()) slip.explanation = explanation(slip);
  std::ranges::stable_sort(found_, {}, [](const Slip& slip) {
    return std::pair(!slip.subroutine.empty(), slip.line_number);
  });
  return std::exchange(found_, {});
}

int count_open_loops(const std::string& text) {
  int open = 0;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    const int32_t option = native_code(option_of_line(line));
    open += option == op::kLoopStart;
    open -= option == op::kLoopEnd && open > 0;
  }
  return open;
}

}  // namespace qt7
