#include "qt7/interpreter/run/single_step.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/roles/stepping.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/move_consent.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_insertion.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/program_view.h"

namespace qt7 {

SingleStep SSM;

namespace {

using enum StepChoice::Code;
constexpr uint8_t kAnyFlag = option_bit::kMoves | option_bit::kTurnsWrist |
                             option_bit::kTurnsTable | option_bit::kMovesScanning |
                             option_bit::kHits;

struct StepState {
  bool first_time = true;
  int learn_block = 0;     // choice that the following moves and hits get too
  int learned_result = 0;  // of the last command learned anew
  bool wants_arguments = false;
} state;

const OptionRec* option_of(const Co& co) {
  return IsCmdInDB(co.comm_opt_num) ? GetOptId(co.comm_opt_num) : nullptr;
}
// The start of a view block is of the same class, but there the operator expects a stop.
bool starts_called_program(const Co& co, const OptionRec& option) {
  return option.option_class == kOpensBlock && co.comm_opt_num != op::kMacroStart;
}
bool is_learned_in_blocks(const Co& co) {
  return co.comm_opt_num == op::kMoveProbe || co.comm_opt_num == op::kMeasure;
}

void allow_learning_without_controller() {
  if (!(XdvName & kNoController)) return;
  XdvName |= kLearnWithoutController;
  OrInXdvNameHold(kLearnWithoutController);
}

bool stops_at(const Co& co) {
  const int32_t stops = SSM.stops;
  if (stops & kEveryCommand) return true;
  if ((stops & kEveryBlock) && IsItFirstCmdInBlock(co.CommOffset)) return true;
  const OptionRec* option = option_of(co);
  if (!option) return false;
  if ((stops & kMeasuringCommands) && option->kind_letter == 'D') return true;
  if ((stops & kFlaggedCommands) && (option->flags & kAnyFlag)) return true;
  if ((stops & kHits) &&
      ((option->flags & option_bit::kHits) || co.comm_opt_num == op::kManualHits))
    return true;
  for (int bit = 0; bit < 4; ++bit)
    if ((stops & 0x20 << bit) && (option->flags & 1 << bit)) return true;
  return false;
}

bool never_stops(const Co& co) {
  const bool stop_once = SSM.stops & kStopOnce;
  if (!SSM.on && !stop_once) return true;
  if (SSM.stops == 0 && SSM.delay_s == 0) return true;
  if (program_kind(current_program().head.type) == kToolChangeProgram) return true;
  const OptionRec* option = option_of(co);
  if (!option) return false;
  return starts_called_program(co, *option) ||
         (option->option_class == kEndOfCalledProgram && !CanWeEditRTL());
}

// The command that would be read next, as text; the read position stays.
std::string next_command_text() {
  int64_t position = 0;
  if (GetPosRTL(kCommandSection, false, position)) return {};
  Co next;
  std::string line;
  if (ReadCoRTL(next)) BuildFullCmd(next, line);
  if (const int error = SetPosRTL(kCommandSection, position))
    lprintf(trace::kPass, "DoSingleStep: position lost: %d\n", error);
  return line;
}

// Above 0: the operator wants to stop here after all.
int show_for_a_while(const Co& co) {
  if (SSM.delay_s == 0) return 0;
  constexpr std::size_t kColumn = 54;
  std::string line, hint;
  BuildFullCmdNoPad(co, line);
  GetTextStr(2, 392, hint);
  std::string text = "\nNext Cmd: " + line;
  text = text.substr(0, kColumn) + "\n\n" + hint;
  return the_run_display().x_delay("StepDelay", SSM.delay_s, text);
}

// A pending learn block takes in the hits and moves that follow its first command.
int go_on_with_block(Co& co) {
  allow_learning_without_controller();
  if (DoChoice(co, state.learn_block) == kErrArgumentEmpty) return kErrArgumentEmpty;
  Co skipped;
  ReadCoRTL(skipped);
  return state.learned_result;
}

int relearn(Co& co, int choice) {
  if (const int error = SetPosRTL(kCommandSection, co.CommOffset)) return error;
  ResetTotalLines(co.Lineno);
  state.learned_result = kErrArgumentsNeeded;
  const bool cleared = choice == kRelearnCleared || choice == kRelearnNew ||
                       choice == kBlockCleared || choice == kBlockKept;
  if (!cleared || !SSM.arguments_mode) return kErrArgumentsNeeded;
  state.learned_result = CheckArguments(co, 0);
  if (state.learned_result != kErrArgumentEmpty) return kErrArgumentsNeeded;
  the_stepping().arg_SkipArgScreen("StepDoChoice");
  return kErrArgumentEmpty;
}

// Any other label is there for jumps, and can't be keyed in again.
bool names_feature(const OptionRec& option) {
  return option.kind_letter == 'D' || option.kind_letter == 'F' || option.kind_letter == 'L';
}

void clear_arguments(Co& co) {
  for (CoArg& argument : co.ar) argument.arg = "";
  if (const OptionRec* option = option_of(co); option && names_feature(*option)) co.Label = "";
}

void give_default_label(Co& co, const OptionRec& option) {
  if (!names_feature(option)) return;
  std::string name;
  if (option.default_name) GetNewName(co.comm_opt_num, name);
  co.Label = name;
}

void give_default_argument(CoArg& argument, int record) {
  argument.arg = "";
  std::string text;
  if (the_measuring().ArgState(2, record) && the_argument_defaults().ArgDefault(record, text) == 0)
    argument.arg = text;
}

int relearn_as_new(Co& co) {
  if (const OptionRec* option = option_of(co)) {
    give_default_label(co, *option);
    for (int i = 0; i < std::min<int>(option->argument_count, kMaxArguments); ++i)
      give_default_argument(co.ar[i], option->arguments[i]);
  }
  return relearn(co, kRelearnNew);
}

// The last argument of a hit is left out when its position is not complete.
int relearn_block(Co& co) {
  if (co.comm_opt_num == op::kMeasure) {
    Co checked = co;
    CheckArguments(checked, 0);
    const bool incomplete =
        checked.ar[0].ArgError || checked.ar[1].ArgError || checked.ar[2].ArgError;
    if (checked.num_args_act == 7 && incomplete) {
      co.ar[6].arg = "";
      co.num_args_act = 6;
    }
  }
  return relearn(co, kBlockKept);
}

struct BusyCursor {
  BusyCursor() { the_operator().BusyCursor(true); }
  ~BusyCursor() { the_operator().BusyCursor(false); }
};

bool measures(const Co& co) {
  const OptionRec* option = option_of(co);
  return option && option->kind_letter == 'D';
}

int delete_command(Co& co) {
  if (!CanWeEditRTL()) return kSkip;
  int32_t end = co.comm_opt_num;
  if (co.comm_opt_num == op::kMacroStart) end = op::kMacroEnd;
  if (measures(co)) end = op::kDone;

  // What belongs to the command ends at its end record, at the next such command, or at the end of
  // the program; without an end record only the command itself goes.
  std::vector<Co> records{co};
  bool complete = co.comm_opt_num == end;
  for (Co next; !complete && ReadCoRTL(next);) {
    if (next.comm_opt_num == co.comm_opt_num || next.comm_opt_num == op::kEndofProgram) break;
    if (end == op::kDone && measures(next)) break;
    records.push_back(next);
    complete = next.comm_opt_num == end;
  }
  if (!complete) records.resize(1);
  for (Co& record : records) {
    record.comm_opt_num = op::kDeleted;
    if (const int error = ModifyCoRTL(record)) return error;
  }
  const Co& last = records.back();
  if (const int error = SetPosRTL(kCommandSection, last.CommOffset)) return error;
  if (const int error = AdjustLineNumbersRTL()) return error;
  const BusyCursor busy;
  int error = CreateBlocksFromRandomRTL();
  if (error == 0) error = BuildAscii();  // nothing else writes the text of a called program
  return error ? error : kSkip;
}

void give_defaults(Co& insertion) {
  const OptionRec* option = option_of(insertion);
  if (!option) return;
  if (insertion.Label.empty()) give_default_label(insertion, *option);
  for (int i = 0; i < std::min<int>(option->argument_count, kMaxArguments); ++i) {
    CoArg& argument = insertion.ar[i];
    if (!argument.arg.empty() || argument.ArgKind != kPlainArgument) continue;
    give_default_argument(argument, option->arguments[i]);
    if (!argument.arg.empty()) insertion.num_args_act = std::max(insertion.num_args_act, i + 1);
  }
  if (program_kind(current_program().head.type) == kScanProgram) FillCo(insertion);
}

// What the run remembers of places in the program.
void follow_insertion(int64_t position, int64_t shift) {
  move_loops(position, shift);
  follow_commands_ahead(position, shift);
  if (LastCo().CommOffset >= position) LastCo().CommOffset += shift;
  if (CurFeat.CommAddr >= position) CurFeat.CommAddr += static_cast<int32_t>(shift);
  the_program_view().LocateBlock(position, true);
}

// STEP/STATE
int N_1600(Co& co, int) {
  SSM.on = co.ar[0].u.i;
  the_stepping().STEP_toggle("STEP/STATE", 0);
  return 0;
}

}  // namespace

int InitSingleStep() {
  if (state.first_time && current_part() != "_CurPart_") {
    state = {};
    state.first_time = false;
    SSM = {};
    SSM.delay_s = 2;
    if (XdvRun & kStepMode) {
      SSM.on = 1;
      SSM.stops = kEveryBlock;
    }
  }
  the_stepping().STEP_resetUI("InitSingleStep");
  the_stepping().STEP_toggle("InitSingleStep", 4);
  return 0;
}

void ResetSingleStep() { state.first_time = true; }

bool take_wish_for_arguments() { return std::exchange(state.wants_arguments, false); }

int DoSingleStep(Co& co) {
  if (never_stops(co)) return kRun;
  if (state.learn_block && is_learned_in_blocks(co)) return go_on_with_block(co);
  state.learn_block = 0;
  if (const int error = fpxvaltalk(CCVALWAIT)) return error;

  const bool stop = (SSM.stops & kStopOnce) || stops_at(co);
  SSM.stops &= ~kStopOnce;
  if (co.comm_opt_num == op::kComment) {
    if (stop) SSM.stops |= kStopOnce;  // the next command stops instead
    return kRun;
  }
  if (!stop)
    if (const int result = show_for_a_while(co); result < 1) return result;

  the_move_consent().PromptForDCC(false);
  int choice = the_stepping().xstep_up("Step active", co, next_command_text());
  if (SSM.arguments_mode == 2 && (choice == kRelearnCleared || choice == kRelearnNew)) {
    state.learn_block = choice == kRelearnCleared ? kBlockCleared : kBlockKept;
    if (is_learned_in_blocks(co)) {
      choice = state.learn_block;
      SSM.stops |= kStopOnce;
      allow_learning_without_controller();
    }
  }
  state.wants_arguments = choice > kAppend && choice != kDelete && choice != kInsert;
  return DoChoice(co, choice);
}

int DoChoice(Co& co, int choice) {
  switch (choice) {
    case kRelearnCleared:
    case kBlockCleared:
      clear_arguments(co);
      return relearn(co, choice);
    case kRelearnNew:
      return relearn_as_new(co);
    case kRelearn:
      return relearn(co, choice);
    case kDelete:
      return delete_command(co);
    case kInsert:
      return InsertNewCommand(co, SSM.insertion);
    case kBlockKept:
      return relearn_block(co);
    default:
      return choice;
  }
}

int check_insertion(const Co& co) {
  if (!CanWeEditRTL()) return kErrInLibrary;
  if (const int error = CanWeExecCmdRTL(co.comm_opt_num)) return error;
  const OptionRec* option = option_of(co);
  if (!option) return 0;
  // A called program has its one start and its one end already.
  const bool is_called = program_kind(current_program().head.type) != kPartProgram;
  const auto refuse = [&](int code) {
    return SOSErrorCmdRTL(GetComId(co.Command), co.comm_opt_num, code, 97);
  };
  if (starts_called_program(co, *option)) return refuse(kErrSecondStart);
  if (option->option_class == kEndOfCalledProgram)
    return is_called ? refuse(kErrSecondEnd) : kErrNoSubroutine;
  return option->option_class == kEndOfProgram && is_called ? kErrNoPartProgram : 0;
}

int InsertNewCommand(Co& current, Co insertion) {
  const BusyCursor busy;
  const auto back = [&](int answer) {
    const int error = SetPosRTL(kCommandSection, current.CommOffset);
    return error ? error : answer;
  };
  if (const int error = check_insertion(insertion)) return back(error);
  give_defaults(insertion);
  int64_t shift = 0;
  if (const int error = insert_command(
          insertion, current, [] { return BuildAscii(); }, shift))
    return back(error);
  follow_insertion(insertion.CommOffset, shift);
  if (const int error = ReadCoPosRTL(current, insertion.CommOffset, false)) return error;

  ResetTotalLines(current.Lineno);
  Co checked = current;
  const int result = CheckArguments(checked, 0);
  if (result == kErrArgumentEmpty && SSM.arguments_mode) {
    the_stepping().arg_SkipArgScreen("InsertNewCommand");
    return back(kErrArgumentEmpty);
  }
  if (result || (current.num_args_req > 0 && current.num_args_act == 0))
    return back(kErrArgumentsNeeded);
  the_run_display().HistUpdateUI(current);
  return kRun;
}

void register_step_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kStepState, N_1600}};
  add_handlers(kRows);
}

}  // namespace qt7
