#include "qt7/interpreter/run/program_levels.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/roles/learning.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_number.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

constexpr int kWrittenMode = 0x2;  // bit of a level's run mode: its program is being written
constexpr int kOffSwitch = 250;

struct BusyCursor {
  BusyCursor() { the_operator().BusyCursor(true); }
  ~BusyCursor() { the_operator().BusyCursor(false); }
};

bool is_blank(std::string_view text) {
  return text.find_first_not_of(" \t") == std::string_view::npos;
}

// SUBROUTINE/START
int N_9001(Co& co, int) {
  keep_settings_of_caller(true);
  return start_called_program(co);
}

// EXEC/SUBROUTINE
int N_9201(Co& co, int) {
  keep_settings_of_caller(false);
  return GetSubRTL(co);
}

// SUBROUTINE/END
int N_9002(Co& co, int) { return end_called_program(co); }

// LIBRARY/OPEN: description, where the library lies, its name.
int N_9501(Co& co, int) {
  std::string name;
  co.ar[2].ArgError = static_cast<int16_t>(GetStringArg(co, 2, name, kPlainText));
  const std::string_view description = co.ar[0].arg;
  const int slot = FindLDSlotRTL();
  if (FindLDRTL(description) >= 0)
    co.ar[0].ArgError = kErrOpenAlready;
  else if (slot < 0)
    co.ar[0].ArgError = kErrTooManyOpen;
  for (int i = 0; i < co.num_args_req; ++i)
    if (co.ar[i].ArgError) return co.ar[i].ArgError;
  return OpenLibPriRTL(slot, description, co.ar[1].u.i, name);
}

// LIBRARY/CLOSE
int N_9502(Co& co, int) {
  const int slot = FindLDRTL(co.ar[0].arg);
  if (slot < 0) return co.ar[0].ArgError = static_cast<int16_t>(slot);
  return CloseLibPriRTL(slot);
}

int open_by_its_command(Co& co) {
  if (!IsScanProf(co.comm_opt_num) && co.comm_opt_num != op::kExecSubroutine &&
      co.comm_opt_num != op::kA321Execute)
    return kErrBadRequest;
  const Handler handler = FindFunc(co);
  return handler ? handler(co, 0) : kErrNoHandler;
}

// In what the lengths behind the command count.
void follow_unit(const Co& co, int32_t& inch) {
  constexpr int kMetricWord = 21, kEnglishWord = 22;
  const std::string_view unit = co.comm_opt_num == op::kScanSetup ? co.ar[0].arg.view() : "";
  if (co.comm_opt_num == op::kUnitsMm || unit == GetSwitch(kMetricWord)) inch = 0;
  if (co.comm_opt_num == op::kUnitsInch || unit == GetSwitch(kEnglishWord)) inch = 1;
}

// Shows the commands of the level's program text in the screens' list. inch: from the unit at its
// start to that at its end.
int list_commands(int32_t& inch) {
  TextReader text;
  if (text.open(GetNameRTL(-1))) {
    std::perror("OpenExistingSub()");
    return kErrFileMissing;
  }
  const BusyCursor busy;
  Co co;
  for (std::string line; text.next(line);) {
    const int result = pass1(line, kPassParse, co);
    if (result == kErrAwaitsMoreLines) continue;
    if (result) return result;
    const OptionRec* option = GetOptId(co.comm_opt_num);
    if (option && option->option_class == kEndOfCalledProgram) break;
    follow_unit(co, inch);
    the_learning().InsertNomCo(co, line, COMM_ID);
  }
  return text.error();
}

int append_scan_diameter(int32_t inch) {
  const CommandRec* command = GetComRec(cmd::kScan);
  const OptionRec* option = GetOptId(op::kScanDiameter);
  const double diameter = cv()->tip.data.prbdia / (inch ? kMmPerInch : 1);
  std::string number;
  StripTrail0s(number, -1, diameter, 25);
  const std::string line = (command ? command->name.str() : "") + '/' +
                           (option ? option->name.str() : "") + "; " + number + ", " +
                           GetSwitch(kOffSwitch) + '\n';
  if (const int error = SeekEndAllRTL()) return error;
  Co co;
  const int error = pass1(line, kPassParse | kPassWrite, co);
  if (error == 0) the_learning().InsertNomCo(co, line, COMM_ID);
  return error;
}

// These programs are kept for all parts and name their own unit, which is none of the caller's
// business. A subroutine may set it for its caller.
void leave_its_unit() {
  const int kind = program_kind(current_program().head.type);
  if (kind != kAlignmentProgram && kind != kToolChangeProgram) return;
  if (cv()->inch == inch_outside(SubLevel)) return;
  cv()->inch = inch_outside(SubLevel);
  cv()->units_changed = 1;
}

}  // namespace

bool& CreateACTInLearn() {
  static bool without_diameter = false;
  return without_diameter;
}

// A start command that was written into the calling program moves to the one that it starts, which
// could not be compiled from its text without it. Otherwise the command buffer brings it there.
int start_called_program(Co& start) {
  if (!learning()) return 0;
  const int32_t option_word = XdvName;
  XdvName &= ~kStartedByMacro;
  if (GuiInterFlag & kWriteCommand) XdvName |= kStartedByMacro;
  int error = subroutine_begins(start);
  if (!error) error = LearnSubRTL(start, kLearnMode);
  XdvName = option_word;
  if (!error) return RestoreAllBlocksRTL();
  subroutine_ends(SubLevel + 1);
  return error;
}

int end_called_program(Co& end) {
  if (const int error = CanWeEndSubRTL(end.comm_opt_num)) return error;
  if (program_kind(current_program().head.type) == kToolChangeProgram) tool_init(0);
  int result = 0;
  if (end.num_args_act > 0 && end.ar[0].ArgError == 0) {
    std::string text;
    if (GetStringArg(end, 0, text) == 0) {
      error_details().sub_exit = text;
      if (!is_blank(text)) result = kErrSubroutineExit;
    }
  }
  const int run_mode = current_program().run_mode;
  const int closed = CloseSub(kWriteLevelText);
  if (closed || run_mode == kLearnMode) result = closed;
  lprintf(trace::kLevel, "%s: RetVal = %s\n", "ENDO/PROG(or similar)", GetError(result).c_str());
  return result;
}

int CloseSub(int flags) {
  if (SubLevel == 0) return 0;
  const auto before_learning = counted_before_learning();
  if (binsert_on()) {
    if (const int error = bBuildAscii("CloseSub")) return error;
    flags = kDropLevelText;  // the program stands as it is now, also when learning was aborted
  }
  const bool written = current_program().run_mode & kWrittenMode;
  if ((flags & kGiveUpLearned) && written && restore_finished_subroutine()) flags = kDropLevelText;
  PopOnErrorCurrLevel();
  while (PopLoopStack() != kErrNothingThere) {
  }
  if ((flags & kWriteLevelText) && written)
    if (const int error = BuildAscii()) return error;
  leave_its_unit();
  if (const int error = CloseAllRTL(flags | kLeaveLevel)) return error;
  if (written) subroutine_ends(SubLevel);
  level_closes();
  const int upper = --SubLevel;
  if (before_learning) put_back(*before_learning);
  if (const int error = RestoreAllBlocksRTL()) return error;

  const int run_mode = current_program().run_mode;
  lprintf(trace::kLevel, "CloseSub(%d %s): [].LearnMode: lower = %d; upper(NOW) = %d\n", upper,
          current_program().program_name.c_str(), cv()->LearnMode, run_mode);
  cv()->LearnMode = run_mode;
  if (run_mode != kLearnMode) {
    lprintf(trace::kLevel, "CloseSub NOT in LEARN; display APPEND screen if in EXECUTE\n");
    return 0;
  }
  lprintf(trace::kLevel, "CloseSub is in LEARN; seek to end of curr sub\n");
  const int error = LearnSubContinued();
  return error ? error : kPassEnds;
}

int LearnSubContinued() {
  int result = 0;
  if (CanWeEditRTL()) {
    current_program().run_mode = kLearnMode;
    Co end;
    if (BranchRTL(kEndLabel) == 0 && ReadCoRTL(end)) {
      end.comm_opt_num = op::kDeleted;
      ResetTotalLines(end.Lineno);
      result = ModifyCoRTL(end);
      if (result == 0) result = DeleteLabelRTL(kEndLabel);
    }
    const BusyCursor busy;
    if (result == 0) result = CreateBlocksFromRandomRTL();
  }
  if (const int error = SeekEndAllRTL(); result == 0) result = error;
  lprintf(trace::kLevel, "LearnSubContinued(): RetVal = %d\n", result);
  return result;
}

int OpenExistingSub(Co& co, bool with_diameter) {
  struct AppendMode {
    int32_t before = cv()->LearnMode;
    AppendMode() { cv()->LearnMode = kAppendMode; }
    ~AppendMode() { cv()->LearnMode = before; }
  } const append;

  if (const int error = open_by_its_command(co)) return error;
  if (const int error = LearnSubContinued()) return error;
  int64_t old_position = 0;
  RewindCoRTL(old_position);
  int32_t inch = cv()->inch;
  if (const int error = list_commands(inch)) return error;
  const bool scan_profile = IsScanProf(co.comm_opt_num);
  if (scan_profile && with_diameter)
    if (const int error = append_scan_diameter(inch)) return error;
  CreateACTInLearn() = scan_profile && !with_diameter;
  return SeekEndAllRTL();
}

int RecoverFromFatalError(int error) {
  if (error != kErrServoFatal) return 0;
  if (const int failure = write_learned_levels())
    lprintf(0, "RecoverFromFatalError: %d\n", failure);
  return 1;
}

void register_level_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kSubroutineStart, N_9001},
                                         {op::kSubroutineEnd, N_9002},
                                         {op::kExecSubroutine, N_9201},
                                         {op::kLibraryOpen, N_9501},
                                         {op::kLibraryClose, N_9502}};
  add_handlers(kRows);
}

}  // namespace qt7
