#include "qt7/screens/correct/learn_loop.h"
#include "qt7/screens/results/rules/report_state.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/correct/append_screen.h"
#include "qt7/screens/execute/recovery_screen.h"
#include "qt7/screens/execute/text_area.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/macro/learn_entry.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/lines_in_force.h"
#include "qt7/screens/run/moves_in_text.h"
#include "qt7/screens/run/run_loop.h"
#include "qt7/store/program/command_records.h"

namespace qt7 {
namespace {

bool learning_goes_on() {
  const int error = ContinueLearn();
  if (error) MsgeWarning("APPEND", explained_error(error));
  return !error;
}

int carry_out(const char* name, int action, bool& scan_check) {
  const bool runs = action == kRestart || action == kJumpToLine;
  if (const int error = runs || action == kEditProgram ? join_for_run() : kOk) {
    xq.not_carried_out = true;
    scan_check = false;
    return xq.err[SubLevel] = error;
  }
  // A level that is being learned would end the run as soon as a subroutine returns to it.
  int& run_mode = current_program().run_mode;
  if (runs && run_mode == kLearnMode) run_mode = kAppendMode;
  return x_process_action(name, action, scan_check);
}

void close_calling_frame(const char* before) {
  mp(3, "a_loop: Called 'pop_macrofile' before %s\n", before);
  pop_macrofile(0);
}

// Until the run has reached its end or the operator has given it up. True: it had no error.
bool run_through_errors(int action, bool frame_is_open) {
  bool flawless = true;
  for (bool scan_check = true; !xq.terminated;) {
    action = carry_out("aloop-0", action, scan_check);
    if (scan_check && action < 0) continue;
    if (action == 0 || xq.terminated) break;
    if (flawless && frame_is_open) close_calling_frame("ErrorRecScreen");
    flawless = false;
    cv()->LearnMode = kAppendMode;
    action = ErrorRecScreen(gm->co, gm->line, xq.err[SubLevel], xq.valid[SubLevel]);
    scan_check = true;
    if (action == kErrAborted) break;
  }
  return flawless;
}

// The subroutine that was called while learning has run, or was stopped at a step. True: its macro
// has taken over again.
bool return_to_macro(int calling_level) {
  mp(3, "a_loop: before AppendScreen - IsMacro = %d\n", IsMacro());
  buf_reset(0);
  if (IsMacro() && SubLevel == calling_level && learning_goes_on()) {
    mp(3, "a_loop: Called 'macro_dispatch' before break\n");
    resume_macro(0);
    return true;
  }
  close_calling_frame("AppendScreen");  // this writes the call
  call_has_returned(calling_level);
  return false;
}

// A jump or an edit that came to nothing leads back to the screen that asked.
void follow_choice(const char* name, int action) {
  bool scan_check = false;
  const int result = carry_out(name, action, scan_check);
  if (!xq.not_carried_out)
    run_through_errors(result, false);
  else if (result != kErrAborted && !xq.terminated)
    MsgeWarning("APPEND", explained_error(result));
}

void run_until_learning(RunRequest& request) {
  const Termination possible;
  // The trial of a learned alignment begins inside its program.
  const int level = SubLevel - (gm->co.comm_opt_num == op::kA321Align);
  if (request.process)
    if (const int error = x_do("aloop-0", request.process)) request.action = error;
  const bool called = xq.kind & kRunSubroutine;
  if (request.action == kEditProgram)
    follow_choice("aloop-0", kEditProgram);
  else if (!run_through_errors(request.action, called))
    call_has_returned(level);
  else if (called && !xq.terminated && return_to_macro(level))
    return;
  while (!xq.terminated) {
    cv()->LearnMode = kAppendMode;
    const int action = AppendScreen();
    if (action != kContinueLearning)
      follow_choice("aloop-append", action);
    else if (learning_goes_on())
      return;
  }
}

}  // namespace

void a_entry(RunRequest& request) {
  if (cv()->LearnMode == kIdleMode) return;  // terminated before it began
  const BusyScope busy("a_entry");
  // Below a finished subroutine lies a program that may have been left in the middle of a run.
  if (request.process & kCompileText)
    insertion_ends();  // its text has just been joined
  else if (!(xq.kind & kRunEndOfSubroutine))
    lines_were_learned(xq.kind & kRunSubroutine ? request.from : kBehindEnd);
  xset_func(15, 0);
  TextScreen("");
  x_down("a_entry");
  m_up(execute_form(), "a_entry");
  set_block_flags(block_flags() | kBlocksRun);
  xq.offset[SubLevel] = request.from;
  AddCall("a_loop", [&request] { a_loop(request); });
}

void a_loop(RunRequest& request) {
  if (cv()->LearnMode == kIdleMode) return;
  mp(3, "%s: process=%d  action=%d\n", "a_loop", request.process, request.action);
  begin_level();
  run_until_learning(request);
  if (xq.terminated) end_run("a_loop", kErrAborted);
}

int ContinueLearn() {
  const int run_mode = current_program().run_mode;
  int result = TestFatal(GuiInter(FLUSHFILES));
  if (result == 0) result = insert_before_end();
  if (result == 0) result = LearnSubContinued();
  if (result == 0) result = count_lines();
  if (result == 0) find_last_work();
  if (result) {
    current_program().run_mode = run_mode;
    return result;
  }
  doubt_report_settings();
  (void)PP_enter(kOk);  // what the run has set stays when its macro is given up
  clear_counter(0);
  x_down("ContinueLearn");
  m_down("ContinueLearn");
  cv()->LearnMode = kLearnMode;
  show_learning_hint();
  journal_question("ContinueLearn", "");
  return 0;
}

}  // namespace qt7
