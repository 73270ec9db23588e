#include "qt7/gui/macro/language/engine.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/frame_start.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/macro/language/double_variables.h"
#include "qt7/gui/macro/language/functions.h"
#include "qt7/gui/macro/language/program_lines.h"
#include "qt7/gui/macro/language/statement.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/link/frame.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {

MacroExecution me;

namespace {

constexpr int kDeepestFrame = 100;
constexpr int kTooDeepText = 1200, kLongLineText = 1201, kStatementText = 1202;
constexpr const char* kDispatch = "macro_dispatch";

// The last line has asked for the next one, and no other deferred call comes before that.
bool resumes_next = false;

void withdraw_resume() {
  RemoveCall(kDispatch);
  resumes_next = false;
}

int explained(int error, int text) {
  set_explanation(error, GetTextPtr(kText20, text));
  return error;
}

// A macro that loops must not keep the program from ending. The main loop would serve clicks and
// deferred calls too, so only signals and the server are asked, and only when it takes long.
class Lookout {
 public:
  int look() {
    end_if_interrupted();
    if (Clock::now() < next_look_) return kOk;
    next_look_ = Clock::now() + std::chrono::milliseconds(20);
    if (!event_state().ReadMessages || CheckServermessage() != kPassThrough) return kOk;
    const int request = attachment().received.get<PassThroughData>().request;
    if (request == kGentleKill) the_frame().qt7_kill();
    if (request == kPauseProgram) WaitSet(kDispatch, kAskPause, false);
    if (request != kTerminateProgram) return kOk;
    AddCall("qt7_terminate", [] { the_frame().qt7_terminate(); });
    return kErrAborted;
  }

 private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point next_look_ = Clock::now() + std::chrono::milliseconds(200);
};

int run_statement(const std::string& line) {
  const int result = macro_docmd(line);
  return result == kErrSyntax ? explained(result, kStatementText) : result;
}

int run_other_line(const std::string& written) {
  const std::string line = ExpandTilde(written);
  the_macros().MI_down();
  if (line.starts_with("@!")) return macro_dollf(line.substr(1));
  if (line.starts_with('@')) return macro_doargument(line.substr(1));
  if (line.starts_with('?')) return macro_doargumentcpy(line.substr(1));
  return macro_dollf(line);
}

// The line is a copy, since it may end its own frame.
int run_line(const std::string line) {
  mp(2, "macro_dispatch: %s\n", line.c_str());  // below the usual level: loops would flood the log
  if (is_comment(line)) return kOk;
  forget_explanation();
  if (line.size() > kLongestMacroLine) return explained(kErrTooLong, kLongLineText);
  const int result = line[0] == '#' ? run_statement(line) : run_other_line(line);
  if (result < 0 && !is_explained(result) && error_subject().code == result)
    return failed_in(error_subject().name, result);
  return result;
}

// What ends all macros stands behind what they have learned.
int write_before_run() {
  if (!buf_first()) return kOk;
  const int error = realize_frames();
  return std::min(error ? error : do_buffer(kOk), 0);
}

int step(MacroFrame& frame) {
  const char* line = bline_next(frame.lines.get());
  if (!line) return pop_macrofile(kOk);
  frame.line = bline_lineno(frame.lines.get());
  resumes_next = false;
  int result = run_line(line);
  if (result >= 0 && me.execRun)
    if (const int error = write_before_run()) result = error, me.execRun = 0;
  const bool at_end =
      std::exchange(me.at_macro_end, false) && top_frame() && top_frame()->ends_at_macro_end;
  if (at_end || result < 0 || me.execRun) return withdraw_resume(), pop_macrofile(result);
  // Not by way of the main loop: a click served there could start a macro and clear this one.
  return resumes_next ? (withdraw_resume(), kOk) : result;
}

int mline_new(MacroFrame& frame) {
  int depth = 0;
  for (const MacroFrame* below = &frame; below; below = below->parent.get()) ++depth;
  if (depth > kDeepestFrame) return explained(kErrTooManyScreens, kTooDeepText);
  std::string path;
  int error = dirPath(path, *frame.filename, kMacroClass);
  if (!error) error = bline_file(frame.lines, path, StartMacro);
  return error ? failed_in(*frame.filename, error) : kOk;
}

int mline_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_NEW | QT_CLEAR;
  if (command == QT_CLEAR) withdraw_resume();  // it would resume another macro
  if (command != QT_NEW) return result;
  // A macro that the answered one runs moves nothing unasked either.
  me = {.answered_by_escape = me.answered_by_escape && !top_frame()->is_root()};
  return result == 0 && IsMacro() ? mline_new(*top_frame()) : result;
}

int vartab_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_FIN;
  forget_global_variables();
  return result;
}

int MI_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_ENTER | QT_DEL;
  if (command == QT_DEL) the_macros().MI_down();
  if (command == QT_ENTER) MI.title.clear();
  MI.entries.clear();
  MI.error.clear();
  return result;
}

}  // namespace

void register_macro_hooks() {
  static pcd learned;
  D1 = &learned;
  set_hook("mline_hook", mline_hook);
  set_hook("vartab_hook", vartab_hook);
  set_hook("MI_hook", MI_hook);
}

int failed_in(std::string_view place, int error) {
  set_explanation(error, GetError(error) + ": " + std::string(place));
  return error;
}

int run_macro(const std::string& name, bool output, bool clear, bool now) {
  if (const int error = push_macrofile(name, output, clear); error < 0) return pop_macrofile(error);
  if (now) return std::min(macro_dispatch(0), 0);
  resume_macro(0);
  return kOk;
}

int macrob_activate(const std::string& name) {
  static bool busy = false;
  if (std::exchange(busy, true)) return kOk;
  const BusyScope cursor("macrob_activate");
  const int result = run_macro(name, true, true, true);
  busy = false;
  return result;
}

int macro_dispatch(int result) {
  if (result < 0) return pop_macrofile(result);
  if (top_frame()) top_frame()->branchVal = false;
  for (Lookout lookout; result == 0 && top_frame();)
    result = lookout.look() ? abort_macrofile(kErrAborted) : step(*top_frame());
  if (top_frame()) top_frame()->branchVal = true;
  return result;
}

void resume_macro(int result) {
  RemoveCall(kDispatch);
  resumes_next = result == kOk && IsEmptyCall();
  AddCall(kDispatch, [result] {
    resumes_next = false;
    macro_dispatch(result);
  });
}

int macro_next_tip() {
  mp(3, "macro_next_tip\n");
  int result = flush_macrofile("macro_next_tip");
  std::string variable(slot_text(*D1, 0)), label;
  if (result == 0 && is_variable(variable)) {
    result = macro_deflabel(D1->minor, variable, label);
    if (result == 0) result = vartab_putlabel(variable, label);
  }
  if (result == 0 && top_frame()) bline_jumplineno(top_frame()->lines.get(), top_frame()->line);
  resume_macro(result);
  return kMacroWaits;
}

int pop_macrofile(int result) {
  const MacroFrame* frame = top_frame();
  const bool rebuild = frame && frame->redoBlocks;
  std::shared_ptr<const FrameStart> cut;
  // The lines that brought another tip or turned the table stay, with all that they stand among.
  if (rebuild && frame->abortMacro && frame->subLevel == SubLevel && frame->randomStart &&
      has_tip_and_table_of(frame->randomStart->settings))
    cut = frame->randomStart;
  result = QT_del(result);

  int error = kOk;
  if (cut) {
    go_back_to(*cut);
    (void)QT_flush(kOk);  // its callers go on from here
    int64_t end = cut->position;
    error = TruncCoRTL(end);
    if (!error) error = count_lines();
  }
  if (rebuild && !error) error = CreateBlocksFromRandomRTL();
  if (error < 0) return show_error(error);
  if (result < 0) return result;
  return !top_frame() || top_frame()->branchVal ? kMacroWaits : kOk;
}

int abort_macrofile(int result) {
  mp(3, "abort_macrofile: %d\n", result);
  withdraw_resume();
  return QT_abort(result);
}

int flush_macrofile(const char* caller) {
  mp(3, "flush_macro: %s\n", caller);
  if (const MacroFrame* frame = top_frame(); frame && frame->buf && !frame->is_root())
    if (const int error = realize_frames()) return error;
  return QT_flush(0);
}

void subroutine_macrofile(const char* caller) {
  mp(3, "subroutine_macrofile: %s\n", caller);
  if (top_frame()) top_frame()->redoBlocks = true;
}

void subroutine_abort_macrofile(const char* caller) {
  mp(3, "subroutine_abort_macrofile: %s\n", caller);
  if (top_frame()) top_frame()->abortMacro = true;
}

}  // namespace qt7
