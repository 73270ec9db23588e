#include "qt7/gui/frame/macro_frames.h"

#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/frame_hooks.h"
#include "qt7/gui/frame/frame_start.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_error.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/screens.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

struct Frames {
  std::unique_ptr<MacroFrame> top;
  bool repeat = false;
};
Frames frames;

void push(const MacroName& name, bool output) {
  auto frame = std::make_unique<MacroFrame>();
  frame->filename = name;
  frame->outputMacro = output;
  // What a caller hasn't written yet would be taken back with the lines of this one.
  const bool begins_here = learning() && !(frames.top && buf_first());
  int64_t position = 0;
  if (begins_here && GetPosRTL(kCommandSection, false, position) == 0)
    frame->randomStart = std::make_shared<const FrameStart>(frame_start(position));
  frame->subLevel = SubLevel;
  frame->parent = std::move(frames.top);
  frames.top = std::move(frame);
  mp(3, "\nqt_alloc: ->randomStart = %ld\n", static_cast<long>(position));
}

int pop(int result) {
  mp(3, "%s: %d\n", "qt_free", result);
  if (frames.top) frames.top = std::move(frames.top->parent);
  QT_print("qt_free");
  return result;
}

// What a caller gets that asked for the end of frames.
int ended(int result) { return result >= 0 || result == kErrAborted ? 1 : result; }

}  // namespace

MacroFrame* top_frame() { return frames.top.get(); }
void set_repeat(bool on) { frames.repeat = on; }

int QT_enter(const MacroName& name, bool output) {
  push(name, output);
  frames.repeat = false;
  return proc_hook("QT_NEW", QT_NEW, proc_hook("QT_ENTER", QT_ENTER, 0));
}

int QT_new(const MacroName& name, bool output) {
  push(name, output);
  return proc_hook("QT_NEW", QT_NEW, 0);
}

void give_up_frames() {
  if (!frames.top) return;
  const std::string help = current_help();  // a screen level has set its topic already
  if (learning() && realize_frames() == kOk) (void)discard_buffer(kErrAborted);
  (void)QT_clear(kErrAborted);
  set_help(help);
  the_macros().SetPageOn(true);
}

int push_macrofile(const MacroName& name, bool output, bool clear) {
  mp(3, "push_macrofile: %s\n", name.value_or("").c_str());
  if (clear) give_up_frames();
  return frames.top ? QT_new(name, output) : QT_enter(name, output);
}

int QT_del(int result) {
  if (!frames.top) return result;
  merr_set(result);
  if (frames.top->is_root() || the_screens().execute_run_active()) return QT_leave(result);
  result = pop(proc_hook("QT_DEL", QT_DEL, result));
  the_macros().MI_down();
  the_macros().SetPageOn(true);
  return result;
}

int QT_leave(int result) {
  if (!frames.top) return result;
  const bool run = result == 0 && the_screens().execute_run_active();
  const bool is_macro = frames.top->isMacro();
  result = run ? QT_clear(result) : proc_hook("QT_DEL", QT_DEL, result);
  result = proc_hook("QT_LEAVE", QT_LEAVE, result);
  // What failed or was escaped would fail again and again.
  const bool repeats = !run && frames.repeat && result >= 0;
  // Clearing may have taken the frame away.
  const std::string name = frames.top ? frames.top->filename.value_or("") : "";
  const bool output = frames.top && frames.top->outputMacro;
  pop(result);
  if (run) return the_screens().ExecRun(result);
  if (repeats && is_macro) return the_macros().run_macro(name, output, true, false);
  if (repeats) the_learn_screens().arg_repeat();
  return result;
}

int QT_clear(int result) {
  result = proc_hook("QT_CLEAR", QT_CLEAR, result);
  while (frames.top) result = pop(proc_hook("QT_DEL", QT_DEL, result));
  return ended(result);
}

int QT_abort(int result) {
  while (frames.top) result = QT_del(result);
  return ended(result);
}

int QT_realizeroot() {
  int result = 0;
  while (result == 0 && frames.top && !frames.top->is_root()) result = QT_del(result);
  return result < 0 ? result : 1;
}

int realize_frames() {
  MacroFrame& top = *frames.top;
  int error = buf_realize(kOk);
  for (MacroFrame* caller = top.parent.get(); caller && !error; caller = caller->parent.get()) {
    const auto change_places = [&] {
      std::swap(top.vtab, caller->vtab);
      std::swap(top.buf, caller->buf);
    };
    change_places();
    error = buf_realize(kOk);
    change_places();
  }
  return error;
}

int NumFeat(int more) { return frames.top ? frames.top->numFeat += more : 0; }
bool IsMacro() { return frames.top && frames.top->isMacro(); }

void QT_print(const char* name) {
  const MacroFrame* frame = frames.top.get();
  print_merr(nullptr);
  mp(3, "%s: %s\n", name, frame && frame->filename ? frame->filename->c_str() : "");
}

int exec_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_NEW;
  if (command == QT_NEW && frames.top) {
    MacroFrame& frame = *frames.top;
    frame.numFeat = 0;
    frame.newIcon = frame.inputConfirm = frame.branchVal = frame.ends_at_macro_end = true;
  }
  return result;
}

int misc_hook(int32_t command, int result, int32_t& subscription) {
  mp(3, "%s: Enter - cmd = %d\n", "   misc_hook", command);
  mp(3, "%s: Enter - rc = %d\n", "   misc_hook", result);
  if (command == QT_STARTUP) subscription = QT_ENTER | QT_LEAVE;
  if (command == QT_ENTER || command == QT_LEAVE) excl.set(0);
  if (command == QT_LEAVE) the_macros().SetPageOn(true);
  if (command == QT_ENTER && IsMacro()) the_macros().SetPageOn(false);
  return result;
}

}  // namespace qt7
