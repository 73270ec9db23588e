#include "qt7/screens/run/run_loop.h"

#include <algorithm>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/missing_results.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/text/text_line.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/frame.h"
#include "qt7/link/rack/rack_moves.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/lines_in_force.h"
#include "qt7/screens/run/moves_in_text.h"
#include "qt7/screens/run/program_lines.h"
#include "qt7/screens/run/recovery.h"
#include "qt7/screens/run/run_window.h"
#include "qt7/screens/run/scan_screens.h"
#include "qt7/screens/run/settings_at_jump.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {
namespace {

constexpr int kRackStandsOpen = 1724, kHowToClose = 1725;

AbortableWork* running_work = nullptr;

int test_fatal(int result) { return the_frame().TestFatal(result); }
int interpret(int code) { return test_fatal(GuiInter(code)); }

void doxeq_init(int64_t start) {
  RunWindow& window = run_window();
  window.xset_func(15, 15);
  WaitSet("doxeq_init", 0, false);  // a pause asked for earlier doesn't count any more
  if (start == 0) window.TextScreen("");
  window.x_down("doxeq_init");
  set_block_position(start);
  window.flush_events();
}

bool ends_quietly(int result) {
  return result == 0 || result == kErrWrongReply || result == kErrProgramChanging;
}

bool needs_arguments(int result) {
  return result == kErrOnlyVariables || result == kErrArgumentsNeeded ||
         result == kErrArgumentEmpty;
}

int x_dopreprocess(int request) {
  SubLevelInc();
  set_block_flags(block_flags() & ~kBlocksRun);
  SetInPreprocess(1);
  SetNeedPreprocess(0);
  int result;
  {
    const WindowBusy busy("x_dopreprocess");
    gm->line = GetNameRTL(-1);
    result = interpret(request);
  }
  if (result && ends_quietly(result)) return result;
  set_block_flags(block_flags() | kBlocksRun);
  if (result)
    xq.valid[SubLevel] = kAllButRetry;
  else
    SetInPreprocess(0);
  return result;
}

int x_doexecute() {
  const bool leads_to_learning = !(xq.kind & (kRunProgram | kRunProfile | kRunAppendedProfile));
  if (leads_to_learning) run_begins_at(xq.start[SubLevel]);
  doxeq_init(xq.start[SubLevel]);
  xq.has_run = true;
  const int run_from_here = xq.request.with_controller ? EXECPREDCC : EXECPRE;
  int request = run_from_here;
  int result = 0;
  bool wished = false, given_up = false;
  for (;;) {
    if (result == 0) {
      gm->co.CommOffset = xq.start[SubLevel];
      SetInExecute(1);
      result = interpret(request);
      SetInExecute(0);
      wished = take_wish_for_arguments();
    }
    mp(3, "%s: XEQ=%X, rc=%d\n", "x_doexecute", request, result);
    if (ends_quietly(result)) break;
    if (needs_arguments(result) && !given_up) {
      xq.start[SubLevel] = gm->co.CommOffset;
      const bool nothing_is_wrong = wished && result == kErrArgumentsNeeded;
      if (append_argument(gm->co, nothing_is_wrong ? kOk : result) >= 0) {
        result = WaitLoop("x_doexecute", false);
        the_corrections().close_arguments();
        if (result < 0 && wished && !xq.terminated) {
          SSM.stops |= kStopOnce;  // he is asked again what to do with the command
          request = run_from_here;
          result = 0;
          continue;
        }
        given_up = result < 0;
        if (given_up) continue;
        request = result == kSkipIt ? EXECSKIPDCC : EXECONEDCC;
        result = 0;
        continue;
      }
    }
    xq.valid[SubLevel] &= ~kRetryFeature;
    if (machine_has_begun_open_feature()) xq.valid[SubLevel] |= kRetryFeature;
    break;
  }
  if (!(XdvRun & kMayRecover)) xq.valid[SubLevel] = kAbortBit;
  xq.start[SubLevel] = gm->co.CommOffset;
  xq.ran_to_end = result == 0;
  program_stands_at(xq.ran_to_end ? kBehindEnd : xq.start[SubLevel]);
  if (leads_to_learning) run_has_stopped(xq.start[SubLevel], result == 0);
  set_block_position(xq.start[SubLevel]);
  return result;
}

int64_t stopped_at() { return xq.has_run ? gm->co.CommOffset : 0; }

void note_passed_over(int64_t from, int64_t goal) {
  PassedOver passed(false);
  passed.to_line(from, goal);
  passed.note();
}

int go_on_at(int64_t goal, int64_t from = stopped_at()) {
  if (const int error = take_settings_at(goal, from)) return error;
  if (goal > from) note_passed_over(from, goal);
  keep_loops_around(goal);
  xq.start[SubLevel] = goal;
  if (goal != from) program_goes_on_at(goal);
  if (leaves_feature_for(goal)) go_back_through_feature();
  if (goal <= from) values_come_again_from(goal);
  program_stands_at(goal);
  return kOk;
}

int jump() {
  const int suggested = xq.err[SubLevel] ? gm->co.Lineno : 1;
  // Behind the end all that the program has set is in force.
  const int64_t from = xq.has_run && xq.ran_to_end ? kBehindEnd : stopped_at();
  int64_t goal = from;
  if (const int error = run_window().jump2line_entry(goal, suggested)) return error;
  if (const int error = go_on_at(goal, from)) return error;
  the_plot_view().MoveDrawBack();
  return kOk;
}

// The text is written from the stored program first; when that fails, both stay as they are. Of a
// half-built program only the text is whole, and is opened as it is. The failed line follows what
// is changed above it. kErrAborted: nothing was changed.
int edit(int& line) {
  constexpr const char* kCaller = "x_process_action()";
  RunWindow& window = run_window();
  const bool whole = stored_program_is_whole();
  if (const int error = whole ? BuildAscii() : 0) return error;
  constexpr int kBlockEditor = kEditBlocks | kBlocksRun;
  if (whole && (block_flags() & kBlockEditor) == kBlockEditor) {
    if (!window.Password(right::kEditBlocks)) return kErrAborted;
    return the_corrections().block_entry("edit", kCaller);
  }
  if (!window.Password(right::kEditText)) return kErrAborted;
  const std::string path = GetNameRTL(-1);
  std::string before, after;
  const bool comparable = read_file(path, before) == 0;
  const int result = window.EditScreen(path, "+1", kCaller);
  if (xq.terminated) return 0;  // what was saved in the editor is compiled all the same
  if (!comparable || read_file(path, after)) return result;
  if (result == 0 && whole && before == after) return kErrAborted;
  const int new_line = line_after_edit(before, after, line);
  if (!is_kept_by_edit(before, after, line, new_line)) forget_commands_ahead();
  line = new_line;
  return result;
}

// After an edit the program still stands where it had stopped, not at its end.
void stand_at(int line) {
  if (line <= 0 || !command_at_line(line, gm->co)) return;
  BuildFullCmd(gm->co, gm->line);
  interrupted_command_stands_at(gm->co.CommOffset);
}

// A scan that was given up has closed its program. Only its call can be gone back to.
void stand_at_call(int64_t behind) {
  read_command_before(behind, gm->co);
  BuildFullCmd(gm->co, gm->line);
  xq.start[SubLevel] = gm->co.CommOffset;
  set_block_position(gm->co.CommOffset);
}

}  // namespace

Termination::Termination() : outer_(std::exchange(running_work, &work_)) {}
Termination::~Termination() { running_work = outer_; }

void begin_level() {
  xq.start[SubLevel] = xq.offset[SubLevel];
  xq.err[SubLevel] = 0;
  xq.valid[SubLevel] = kAllButRetry;
}

void end_run(const char* name, int result) {
  RunWindow& window = run_window();
  window.x_down(name);
  window.take_down(name);
  if (result && rack_stands_out())
    the_operator().MsgeWarning(
        "", GetTextPtr(kText20, kRackStandsOpen) + "\n" + GetTextPtr(kText20, kHowToClose));
  journal_run_ended(result);
  window.qt7_idle();
  xq.terminated = false;
}

void x_loop(RunRequest& request) {
  if (cv()->LearnMode == kIdleMode) return;  // terminated before it began
  mp(3, ">ENTER> x_loop(process=%d, action=%d)\n", request.process, request.action);
  begin_level();
  {
    const Termination possible;
    request.action = do_loop(request);
  }
  RunWindow& window = run_window();
  if (xq.terminated || (xq.kind & kRunProgram)) {
    end_run("x_loop", request.action);
  } else if (xq.kind & kRunAppendedProfile) {
    cv()->LearnMode = kLearnMode;
    if (request.action == kErrAborted) window.take_down("x_loop");
    the_scan_screens().AppendAcqNext(request.action);
  } else if (xq.kind & kRunProfile) {
    cv()->LearnMode = kLearnMode;
    the_scan_screens().ExecAcqNext(request.action);
  }
  mp(3, "<EXIT.< x_loop(process=%d, action=%d)\n", request.process, request.action);
}

int do_loop(RunRequest& request) {
  if (request.process) {
    request.action = x_do("do_loop", request.process);
    request.process = 0;
  }
  int action = request.action;
  bool scan_check = true;
  while (action) {
    if (xq.terminated) return kErrAborted;
    action = x_process_action("x_loop-0", action, scan_check);
    if (scan_check && action < 0) continue;
    if (action == 0) break;
    if (xq.terminated) return kErrAborted;
    // Below a profile that was given up lies the program that is being learned.
    if ((xq.kind & (kRunProfile | kRunAppendedProfile)) && !IsSCANNominalActive()) break;
    action = run_window().ErrorRecScreen(gm->co, gm->line, xq.err[SubLevel], xq.valid[SubLevel]);
    scan_check = true;
    if (action == kErrAborted) break;
  }
  return action;
}

int x_process_action(const char* name, int action, bool& scan_check) {
  if (scan_check && action < 0) {
    if (const int option = the_scan_screens().GetScanErrOption())
      return x_process_acq(option, scan_check);
    scan_check = false;
    return action;
  }
  int process = 0, pending = 0, line = 0;
  LastWork before_edit;
  Misc.donepending = 0;
  switch (action) {
    case kRestart:
      action = x_beginoffset();
      if (action == 0) action = go_on_at(xq.start[SubLevel]);
      if (const auto call = counted_at_call(); call && action == 0) put_back(*call);
      if (action == 0) process = kResetAll | kResetTree | kExecuteProgramStep;
      break;
    case kRetryFeature:
      action = go_on_at(LastCo().CommOffset);
      process = kExecuteProgramStep;
      break;
    case kJumpToLine:
      action = jump();
      process = kExecuteProgramStep;
      break;
    case kEditProgram:
      if (xq.kind & kRunProgram) pending = kErrProgramChanged;
      line = failed_line(gm->co);
      before_edit = last_work();
      action = edit(line);
      process = kCompileText | kTextWasEdited;
      break;
    case kErrAborted:
      scan_check = false;
      break;
  }
  xq.not_carried_out = process && action;
  const bool given_up = process && action == kErrAborted;  // the error and the choices stay
  if (process == 0) {
    xq.err[SubLevel] = action;
  } else if (action && !given_up) {
    xq.err[SubLevel] = action;
    xq.valid[SubLevel] = kAllButRetry;
  } else if (action == 0) {
    action = x_do(name, process);
    if (action == 0 && (process & kTextWasEdited)) program_was_edited(before_edit);
    if (action == 0) action = xq.err[SubLevel] = pending;
    if (pending && action == pending) stand_at(line);
  }
  return test_fatal(action);
}

int x_process_acq(int option, bool& scan_check) {
  const int level = SubLevel;
  const int64_t behind_call = current_program().calling_position;
  int result = the_scan_screens().SetDoSync(option);
  if (SubLevel < level && !(xq.kind & (kRunProfile | kRunAppendedProfile)))
    stand_at_call(behind_call);
  if (result == 0 && !(option & (kAbortScan | kAbortProfile))) {
    xq.start[SubLevel] = gm->co.CommOffset;
    return test_fatal(x_do("x_process_acq", kExecuteProgramStep));
  }
  if (result == 0) result = kErrAborted;
  xq.err[SubLevel] = result;
  xq.valid[SubLevel] = kAllButRetry;
  scan_check = false;
  return test_fatal(result);
}

int x_do(const char* name, int process) {
  mp(3, "%s: process=%d\n", name, process);
  int result = 0;
  for (const auto& [step, code] : {std::pair{kResetAll, RESETALL}, {kResetTree, RESETTREE}}) {
    if (result || !(process & step)) continue;
    result = interpret(code);
    if (code == RESETALL) forget_lines_in_force(), xq.has_run = false;
    if (result) xq.valid[SubLevel] = kAbortBit;
  }
  if (result == 0 && (process & kCompileText))
    result = x_dopreprocess(process & kTextWasEdited ? PREPROCEDITED : PREPROCBLK);
  if (result == 0 && (XdvRun & kMayExecute) && (process & kExecuteProgramStep))
    result = x_doexecute();
  if (result) xq.request.with_controller = true;
  return xq.err[SubLevel] = result;
}

int x_beginoffset() {
  int64_t old_position = 0;
  int result = RewindCoRTL(old_position);
  if (result == 0) result = GetPosRTL(kCommandSection, false, xq.offset[SubLevel]);
  xq.start[SubLevel] = xq.offset[SubLevel];
  return result < 0 ? kErrFatal : 0;
}

int SubLevelInc() {
  xq.err[SubLevel] = 0;
  xq.valid[SubLevel] = kAllButRetry;
  SetInExecute(0);
  SetInPreprocess(0);
  run_window().xset_func(kViewButton | kHistoryButton, kViewButton | kHistoryButton);
  return x_beginoffset();
}

int append_argument(const Co& co, int result) {
  static pcd record;  // the screen works on it while the run waits
  constexpr int kRunAsks = 4;
  const int command = GetComId(co.Command);
  if (const int error =
          pcd_new(record, command, co.comm_opt_num, kOneShot, kAllArguments | kUnderControl))
    return error;
  pcd_cocpy(record, co, result);
  record.error = static_cast<int16_t>(result);
  // What the record can't hold would be lost by correcting something else.
  if (co.num_args_act > record.nargs - first_argument(record)) return kErrTooManyArguments;
  if (std::ranges::count(record.ArgError, kErrTooLong)) return kErrTooLong;
  std::string text;
  if (record.argtext >= 0 && co.NumLines > 0)
    if (const int error = ReadTextBufferRTL(co, text)) return error;
  if (text.ends_with(" \n")) text.resize(text.size() - 2);  // the place of the closing brace

  run_window().var_initarg(command, co.comm_opt_num, true);
  if (const int error = buf_save_text(record, record.argtext, text)) return error;
  return the_corrections().arg_entry(record, kRunAsks, result ? "error" : "manage");
}

bool terminate_run() {
  if (!running_work) return false;
  xq.terminated = true;
  running_work->abort();
  return true;
}

}  // namespace qt7
