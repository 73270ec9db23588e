#include "qt7/interpreter/run/exec_pass.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/form_plot_data.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/explain_failure.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/missing_inputs.h"
#include "qt7/interpreter/run/missing_results.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/run/repeated_failures.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measure_display.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/program_view.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr int kGeneralTexts = 2, kNoFeatureText = 63;

// A feature that waits for its DONE/ while another command makes the current one.
struct OpenFeature {
  FeatureRec feature = CurFeat, plane = Misc.refpl;
  FixedText<25> label = CurLabel;
  int32_t minimum_hits = Misc.minpts;
  int hits_taken = MeasurePtsTaken;
};

struct ExecPass {
  bool prepared = false;
  const Co* in_work = nullptr;   // the command whose handler runs
  Co last_done;                  // the last command that measures until DONE/
  bool last_is_missing = false;  // which has been noted
  int last_done_level = 0;
  std::string last_done_program;
  int32_t last_done_number = 0;  // vtalk.command
  Co automatic;                  // the last automatic element learned
  std::optional<OpenFeature> set_aside;
  bool show_history = true;
  int done_pause_ms = 350;
} pass;

bool executing() { return cv()->LearnMode & kExecuteMode; }

// The failing command is read again when the program goes on.
void back_to(const Co& co) {
  if (const int error = SetPosRTL(kCommandSection, co.CommOffset))
    lprintf(trace::kPass, "execpass: can't go back to line %d: %d\n", co.Lineno, error);
}

void remember_automatic_element(const Co& co, const OptionRec* option) {
  if (!option) return;
  if (option->flags & option_bit::kAutomatic)
    pass.automatic = co;
  else if (co.comm_opt_num == op::kReportFeature || option->kind_letter == 'D' ||
           option->kind_letter == 'F' || option->kind_letter == 'L')
    pass.automatic = {};
}

// The touches of a feature that never got its DONE/ may still be on their way. They would be taken
// for those of the next one.
int await_abandoned_hits() {
  if (NumberToBeReadPB() >= PointsRequested) return 0;
  const int32_t commanded = vtalk.commanded;
  if (const int error = fpxvaltalk(CCVALWAIT)) return error;
  vtalk.commanded = commanded;  // nothing has moved for that
  return 0;
}

int start_measuring(Co& co, Handler handler) {
  if (const int error = await_abandoned_hits()) return error;
  if (const int error = feature_begins()) return error;
  pass.last_done = co;
  pass.last_is_missing = false;
  pass.last_done_level = SubLevel;
  pass.last_done_program = current_program().program_name;
  pass.last_done_number = vtalk.command;
  pass.set_aside.reset();
  the_measuring().begin_feature();
  const int result = handler(co, 0);
  Misc.donepending = result == 0;
  if (result == 0) std::this_thread::sleep_for(std::chrono::milliseconds(pass.done_pause_ms));
  return result;
}

bool belongs_to_open_feature(const Co& co) {
  // The hits of a scan are the scan's.
  if (brings_hits(co.comm_opt_num)) return !IsSCANNominalActive();
  return co.comm_opt_num == op::kDone;
}

int call_while_measuring(Co& co, Handler handler) {
  if (belongs_to_open_feature(co)) {
    if (const auto open = std::exchange(pass.set_aside, std::nullopt)) {
      CurFeat = open->feature;
      CurLabel = open->label;
      Misc.refpl = open->plane;
      Misc.minpts = open->minimum_hits;
      MeasurePtsTaken = open->hits_taken;
    }
    return handler(co, 0);
  }
  const OpenFeature before;
  const int result = handler(co, 0);
  const bool replaced = CurFeat.name != before.feature.name ||
                        CurFeat.comm_opt_num != before.feature.comm_opt_num ||
                        CurFeat.CommAddr != before.feature.CommAddr;
  if (replaced && !pass.set_aside) pass.set_aside = before;
  return result;
}

// While a scan runs, its commands are recorded beside the measured points. Those that the machine
// still owes come first.
int record_in_scan(const Co& co) {
  int result = AppendCoSOS(co, kAppendMeasured);
  if (result != kMustSynchronise) return result;
  if (const int error = SyncSCAN()) return error;
  result = AppendCoSOS(co, kAppendMeasured);
  return result == kMustSynchronise ? kErrScanNotInStep : result;
}

// A feature that fails before its first hit mustn't be taken for the one of the last part either.
void forget_earlier_hits(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (option && (option->kind_letter == 'D' || option->kind_letter == 'F'))
    forget_form_plot_data(co.Label.str());
}

// A stop leads back to the command that the machine was at, and what was done since then stays
// done. A move that is made again after a variable, the alignment or the unit has changed would
// lead elsewhere. So only what the machine does itself and what leads from one command to the next
// is executed while it is still under way.
bool may_run_ahead(const Co& co, const OptionRec& option) {
  constexpr int kMachine = option_bit::kMoves | option_bit::kTurnsWrist | option_bit::kTurnsTable |
                           option_bit::kMovesScanning | option_bit::kHits;
  if ((option.flags & kMachine) || option.kind_letter == 'D') return true;
  for (const int32_t code :
       {op::kComment, op::kGoto, op::kBranchTest, op::kBranchText, op::kBranchRun,
        op::kBranchRuntext, op::kLoopStart, op::kLoopEnd, op::kLoopContinue, op::kLoopExit,
        op::kExecSubroutine, op::kSubroutineStart, op::kMacroStart, op::kMacroEnd})
    if (co.comm_opt_num == code) return true;
  return false;
}

int call_handler(Co& co, int flags) {
  const Handler handler = FindFunc(co);
  if (!handler) {
    BuildErrorStr(kErrNoHandler, "FindFunc()");
    return kErrFatal;
  }
  const OptionRec* option = GetOptId(co.comm_opt_num);
  const CommandAhead ahead(co);
  if (const int error = record_in_scan(co)) return error;
  if (executing() && option && (option->controller & option_bit::kWaits)) {
    if (const int error = fpxvaltalk(CCVALWAIT)) return error;
  } else if (executing() && !(option && may_run_ahead(co, *option))) {
    if (const int error = ahead.let_machine_catch_up()) return error;
  }
  if (learning()) remember_automatic_element(co, option);

  PrintCo(co);
  const bool measures = option && option->kind_letter == 'D';
  const int result = measures           ? start_measuring(co, handler)
                     : Misc.donepending ? call_while_measuring(co, handler)
                                        : handler(co, 0);
  if (result) {
    CheckForDelete(flags, result, co);
    return result;
  }
  if (!option || !(option->controller & option_bit::kUpdatesProbe)) return 0;
  if (const int error = fpxvaltalk(CCUPDATEPROBE)) return error;
  return ScanDiameter();
}

// A command that fails takes nothing back from the machine, which still has to do what it was told
// before. Should that fail, it is the graver error.
int after_moves(int result) {
  const bool is_own = result != 0 && RecoverableError(result) && !stops_machine(result);
  if (!is_own || !executing()) return result;
  const int error = fpxvaltalk(CCVALWAIT);
  return error ? error : result;
}

void note_open_feature() {
  if (executing() && Misc.donepending && !std::exchange(pass.last_is_missing, true))
    note_missing_result(pass.last_done);
}

void note_failure(const Co& co) {
  if (executing()) note_missing_result(co);
  note_open_feature();
}

bool takes_values(const Co& co) {
  const int32_t code = native_code(co.comm_opt_num);
  return code == op::kFileRead || code == op::kPortRead || code == op::kTextPrompt ||
         code == op::kTextString;
}

bool goes_on_at_label(const char* caller, Co& co, int result) {
  if (aerror(caller, result, takes_values(co)) != kJumped) return false;
  (void)explain_failure(co, result, result);
  the_run_display().HistoryError(explained_error(result));
  the_argument_defaults().ArgDefUpdateDb(co);
  return true;
}

int failed_check(Co& co, int flags, int result) {
  if (learning()) {
    explain_failure(co, result, result);
    CheckForDelete(flags, result, co);
    return result;
  }
  note_failure(co);
  result = after_moves(result);
  if (!fails_for_ever(co, result) && goes_on_at_label("CheckArguments", co, result)) return kJumped;
  back_to(co);
  const bool as_it_is = !RecoverableError(result) || result == kErrArgumentEmpty;
  return explain_failure(co, result, as_it_is ? result : kErrArgumentsNeeded);
}

// After a program has ended with an error, the command that called it is the one that has failed.
void take_calling_command(Co& co) {
  read_command_before(program_level(SubLevel + 1).calling_position, co);
}

// What waits in the buffers of files would get lost unnoticed when they are closed later.
int flush_devices() {
  int result = 0;
  for (int device = kStatisticsFile; device < kDevices; ++device)
    if (files().FD[device].mode != kReadDevice && Fflush(device)) result = kErrWrite;
  return result;
}

int run_program(int flags, Co& co) {
  forget_failures();
  show_first_remarks();
  while (ReadCoRTL(co)) {
    if (XdvPassthru != kExecuteProgram || ViewBlockRTL)
      the_program_view().LocateBlock(co.CommOffset, true);
    if (pass.show_history) the_run_display().HistUpdateUI(co);
    const int request = the_station().CheckForAction("execpass()");
    if (request == kJumped) continue;
    if (request) return note_open_feature(), request;
    const int step = DoSingleStep(co);
    if (step == kSkipCommand) continue;
    if (step) return step == kEndExecution ? 0 : step;
    const int result = ExecComm(co, flags);
    if (result && result != kJumped) return result;
    if (result == 0 && ends_program(co)) return 0;  // what follows is reached by jumps only
  }
  return after_moves(end_of_commands());
}

}  // namespace

int execpass(Co& co, int flags) {
  if (!(flags & kWholeProgram)) return NotErrors(ExecComm(co, flags));
  Co current;
  int result = NotErrors(run_program(flags, current));
  if (result == 0) result = after_moves(flush_devices());
  if (result == 0 && executing()) the_measuring().end_program();
  co = current;
  the_measure_display().UpdateMacro(false);
  return result;
}

int ExecComm(Co& co, int flags) {
  forget_explanation();
  if (const int error = CanWeExecCmdRTL(co.comm_opt_num)) return error;
  if (!(flags & kExecute)) return 0;
  int checked = CheckArguments(co, flags);
  if (!(flags & kCallHandler)) {
    lprintf(trace::kPass, "P_CHECKARGS: Cmd line= %d; Cmd= %s; CheckArg= %d\n", co.Lineno,
            co.Command.str().c_str(), checked);
    CheckForDelete(flags, checked, co);
    return checked;
  }
  if (!(flags & kWholeProgram) && pass.show_history) the_run_display().HistUpdateUI(co);
  if (!checked || executing()) forget_earlier_hits(co);
  if (executing()) {
    const NeedsMissing needs = check_for_missing(co, checked);
    if (needs.has_no_result) return note_missing_result(co), 0;
    checked = needs.checked;
  }
  if (checked) return failed_check(co, flags, checked);

  forget_explanation();  // the check has looked for the label, which needn't exist
  const int level = SubLevel;
  const Co* outer = std::exchange(pass.in_work, &co);
  int result = call_handler(co, flags);
  pass.in_work = outer;
  if (result == 0 || result == kPassEnds || is_warning(result)) {
    handler_goes_well();
    note_success(co);
    the_argument_defaults().ArgDefUpdateDb(co);
    return result;
  }
  if (result != kJumped) result = after_moves(result);
  if (result == kJumped) return result;
  note_failure(co);
  if (executing() && !fails_for_ever(co, result) && goes_on_at_label("FunctionLayer", co, result))
    return kJumped;
  if (SubLevel < level && !learning()) take_calling_command(co);
  back_to(co);
  const bool other_feature_needed = result == kErrFeatureKind && IsCmdInDB(co.comm_opt_num);
  return explain_failure(co, result, other_feature_needed ? kErrArgumentsNeeded : result);
}

bool ends_program(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && option->option_class == kEndOfProgram;
}

int end_of_commands() {
  if (const int error = ReadErrorRTL()) return error;
  // A program that is being written has no end yet.
  const bool cut_off = SubLevel > 0 && current_program().run_mode == kExecuteMode;
  return cut_off ? missing_end_error() : 0;
}

int InitExecPass() {
  if (pass.prepared) return 0;
  if (const int error = the_run_display().InitExecDisplay()) return error;
  if (const int error = InitSingleStep()) return error;
  if (SubLevel == 0) {
    if (const int error = InitLoopStack()) return error;
    if (const int error = InitErrorStacks()) return error;
    if (const int error = InitFileTable()) return error;
    OpenStdLibsRTL();
  }
  pass.prepared = true;
  return 0;
}

void FreeExecPass() {
  if (!pass.prepared) return;
  the_run_display().ReleaseExecDisplay(false);
  if (SubLevel > 0) {
    PopOnErrorCurrLevel();
    while (PopLoopStack() != kErrNothingThere) {
    }
  } else {
    ReleaseErrors();
    ReleaseStack();
    CloseFileTable();
    CloseAllLibsRTL();
  }
  pass.prepared = false;
}

int InitStdFeatures() {
  load_standard_names();
  for (int i = 0; i < kStandardFeatures; ++i) BuildFeature(rsv[i], StandList[i]);
  StdAlignInit();
  StdPartAlignInit();
  std::string no_feature;
  GetTextStr(kGeneralTexts, kNoFeatureText, no_feature);
  CurFeat = {};
  CurFeat.name = no_feature;
  if (const int error = UpdateRsvData()) return error;
  InitExtensionsNumeric();
  InitExtensionsString();
  return 0;
}

int NotErrors(int code) { return code == kPassEnds ? 0 : code; }
int JustWarnings(int code) { return is_warning(code) ? 0 : code; }

void CheckForDelete(int flags, int result, Co& co) {
  if (!(flags & kWriteCommand) || !learning()) return;
  if (NotErrors(JustWarnings(result)) == 0 || result == kErrArgumentEmpty) return;
  co.comm_opt_num = op::kDeleted;
  ResetTotalLines(co.Lineno);
  if (const int error = ModifyCoRTL(co))
    lprintf(trace::kPass, "CheckForDelete: the command stays in the program: %d\n", error);
  lprintf(trace::kPass, "              : CMD DELETED: RetVal = %d\n", result);
}

Co& LastCo() { return pass.last_done; }

bool last_feature_began_at(int64_t position) {
  return pass.last_done.CommOffset == position && pass.last_done_level == SubLevel &&
         pass.last_done_program == current_program().program_name;
}

bool open_feature_began_here() {
  return Misc.donepending && last_feature_began_at(pass.last_done.CommOffset);
}

bool machine_has_begun_open_feature() {
  const int32_t at = command_in_work();
  return open_feature_began_here() && (at == 0 || pass.last_done_number <= at);
}

void note_interrupted() {
  if (pass.in_work) note_missing_result(*pass.in_work);
  note_open_feature();
}

const Co& AutoFeatCo() { return pass.automatic; }
bool& HistUpdateOneLine() { return pass.show_history; }
int& done_pause_ms() { return pass.done_pause_ms; }

}  // namespace qt7
