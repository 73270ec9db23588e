#include "qt7/screens/execute/delay_window.h"

#include <X11/Intrinsic.h>

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/core/counter_stack.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/labels.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/busy_cursor.h"
#include "qt7/gui/window/screen_stack.h"
#include "qt7/link/controller.h"
#include "qt7/link/wait_loop.h"

namespace qt7 {
namespace {

constexpr int kGeneralTexts = 2, kTitle = 418;
constexpr unsigned long kSecond_ms = 1000;
enum DelayButton { kEsc = 1, kOkButton = 4 };
enum DelayResult { kTimedOut = 0, kStepNow = 1 };

constexpr WidgetStyle kParts[] = {
    {"delayMSGframe", "MessageBG"},
    {"delayMSGframe.delayMSGform", "MessageBG"},
    {"delayMSGframe.delayMSGform.delayMSG", "StepTimeMessage", nullptr, kBlack},
    {"delayMSGframe.delayMSGform.delayLEFT", "StepTimeMessage", nullptr, kBlack},
    {"delayCMDS", "Toolbar"},
    {"delayCMDS.delayESC", "Escape", "ESC.ICN"},
    {"delayCMDS.delayOK", "OK", "OK.ICN"},
};

struct DelayWindow {
  Widget shell = nullptr, message = nullptr, left = nullptr, ok = nullptr;
  ButtonGroup buttons;
  int seconds_left = 0;
  XtIntervalId timer = 0;
} window;

void show_seconds() { LabelSetString(window.left, std::to_string(window.seconds_left)); }

int counterdelay(int event, CounterLevel&);

void x_delaydown(const char* name, int result) {
  mp(3, "x_delaydown: name = %s; DelayRetVal = %d\n", name, result);
  const BusyScope busy("x_delaydown");
  if (window.timer) XtRemoveTimeOut(window.timer);
  window.timer = 0;
  pop_counter(counterdelay);
  widget_pop(window.shell);
  WaitSet("x_delaydown", result, true);
}

void second_passed(XtPointer, XtIntervalId*) {
  window.timer = 0;
  if (window.seconds_left-- <= 0) return x_delaydown("DelayTimedOut", kTimedOut);
  show_seconds();
  window.timer = XtAppAddTimeOut(toolkit().context, kSecond_ms, second_passed, nullptr);
}

int counterdelay(int event, CounterLevel&) {
  if (event == kNewPosition) return 0;
  if (event == kPrintButton) x_delaydown("PRINT", kStepNow);
  if (event == kDoneButton) x_delaydown("DONE", kStepNow);
  return 1;
}

void DelayCmds(Widget, void* data, void*) {
  const int result = data ? kStepNow : kErrAborted;
  run_command(window.buttons, kEsc | kOkButton, "DelayCmds", [result] {
    x_delaydown("DelayCmds", result);
    return true;
  });
}

}  // namespace

void xdelay_create() {
  window.shell = make_popup_shell("delay_SHELL", GetTextPtr(kGeneralTexts, kTitle));
  Widget form = fetch_needed(window.shell, "delay_form");
  SetLabelFGBG(form, "MessageBG", 1, kBlack, kGray);
  style_widgets(form, kParts);
  window.message = need_widget(form, "delayMSGframe.delayMSGform.delayMSG");
  window.left = need_widget(form, "delayMSGframe.delayMSGform.delayLEFT");
  window.ok = need_widget(form, "delayCMDS.delayOK");
  on_activate(need_widget(form, "delayCMDS.delayESC"), DelayCmds, nullptr);
  on_activate(window.ok, DelayCmds, window.ok);
  manage(form, true);
}

int x_delay(const char* name, int seconds, std::string_view text) {
  mp(3, "%s: name = %s; delay = %d\n", "x_delay", name, seconds);
  window.seconds_left = seconds;
  LabelSetStringLtoR(window.message, text);
  show_seconds();
  // A press that comes before the wait has begun would end another one.
  CmdsSensitive(window.buttons, ~0u, 0);
  widget_push(window.shell, window_cursor(kHandCursor), 80, 270);
  widget_warppointer(window.ok, 20, 20);
  set_counter(counterdelay, 0, kMeasuringOff, "counterdelay");
  window.timer = XtAppAddTimeOut(toolkit().context, kSecond_ms, second_passed, nullptr);
  CmdsSensitive(window.buttons, ~0u, ~0u);
  return WaitLoop("x_delay", false);
}

}  // namespace qt7
