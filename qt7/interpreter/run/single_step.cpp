#include "qt7/interpreter/run/single_step.h"

#include <algorithm>
#include <string>
#include <vector>

#include "qt7/foundation/argument_db.h"
#include "qt7/foundation/command_db.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/file_kinds.h"
#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/roles/stepping.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/move_consent.h"
#include "qt7/store/command_records.h"
#include "qt7/store/feature_names.h"
#include "qt7/store/line_writer.h"
#include "qt7/store/program_set.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/view_blocks.h"

namespace qt7 {

SingleStep SSM;

namespace {

enum Choice {
  kRun = 0,
  kSkip = 1,
  kRelearnCleared = 3,
  kRelearnNew = 4,
  kRelearn = 5,
  kDelete = 6,
  kInsert = 7,
  kBlockCleared = 100,
  kBlockKept = 101
};
constexpr uint8_t kAnyFlag = option_bit::kMoves | option_bit::kTurnsWrist |
                             option_bit::kTurnsTable | option_bit::kMovesScanning |
                             option_bit::kHits;

struct StepState {
  bool first_time = true;
  int learn_block = 0;     // choice that the following moves and hits get too
  int learned_result = 0;  // of the last command learned anew
} state;

const OptionRec* option_of(const Co& co) {
  return IsCmdInDB(co.comm_opt_num) ? GetOptId(co.comm_opt_num) : nullptr;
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
  return option->option_class == kOpensBlock ||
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

int show_for_a_while(const Co& co) {
  if (SSM.delay_s == 0) return 0;
  constexpr std::size_t kColumn = 54;
  std::string line, hint;
  BuildFullCmdNoPad(co, line);
  GetTextStr(2, 392, hint);
  std::string text = "\nNext Cmd: " + line;
  text = text.substr(0, kColumn) + "\n\n" + hint;
  const int result = the_run_display().x_delay("StepDelay", SSM.delay_s, text);
  return result < 1 ? result : 0;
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

void clear_arguments(Co& co) {
  for (CoArg& argument : co.ar) argument.arg = "";
  co.Label = "";
}

void give_default_label(Co& co, const OptionRec& option) {
  std::string name;
  const bool names_feature =
      option.kind_letter == 'D' || option.kind_letter == 'F' || option.kind_letter == 'L';
  if (names_feature && option.default_name) GetNewName(co.comm_opt_num, name);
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
  const int error = CreateBlocksFromRandomRTL();
  return error ? error : kSkip;
}

// The records from the current one on move behind the new one.
int write_in_front(const Co& current, Co& insertion) {
  if (const int error = SetPosRTL(kCommandSection, current.CommOffset)) return error;
  std::vector<Co> rest;
  for (Co co; ReadCoRTL(co);) rest.push_back(co);
  if (const int error = ReadErrorRTL()) return error;
  int64_t position = current.CommOffset;
  if (const int error = TruncCoRTL(position)) return error;
  if (const int error = AppendCoRTL(insertion)) return error;
  for (Co& co : rest)
    if (const int error = AppendCoRTL(co)) return error;
  return FlushAllRTL();
}

int rebuild_from_text() {
  if (const int error = BuildAscii()) return error;
  const FileData& program = current_program();
  const std::string name = program.program_name, path = GetNameRTL(-1);
  const int32_t type = program.head.type;
  if (const int error = CloseAllRTL(8)) return error;
  if (const int error = OpenAllRTL("w+")) return error;
  if (const int error = BuildRand(name, path, type, false)) return error;
  return OpenAllRTL("r+");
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
  if (!stop) return show_for_a_while(co);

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

int InsertNewCommand(Co& current, Co insertion) {
  const BusyCursor busy;
  if (const OptionRec* option = option_of(insertion)) {
    if (insertion.Label.empty()) give_default_label(insertion, *option);
    for (int i = 0; i < std::min<int>(option->argument_count, kMaxArguments); ++i)
      if (insertion.ar[i].arg.empty() && insertion.ar[i].ArgKind == kPlainArgument)
        give_default_argument(insertion.ar[i], option->arguments[i]);
  }
  const int line = current.Lineno;
  insertion.Lineno = line;
  if (const int error = write_in_front(current, insertion)) return error;
  if (const int error = rebuild_from_text()) return error;
  if (const int error = SetCoToLineNoRTL(line, current)) return error;

  ResetTotalLines(line);
  Co checked = current;
  const int result = CheckArguments(checked, 0);
  const auto back = [&](int answer) {
    const int error = SetPosRTL(kCommandSection, current.CommOffset);
    return error ? error : answer;
  };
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
  static constexpr HandlerRow kRows[] = {{1600, N_1600}};
  add_handlers(kRows);
}

}  // namespace qt7
