#include "qt7/screens/execute/delay_window.h"

#include <X11/Intrinsic.h>

#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/screens/common/question.h"

namespace qt7 {
namespace {

constexpr int kTitle = 418;
constexpr unsigned long kSecond_ms = 1000;
enum DelayButton { kEsc = 1, kOkButton = 4 };
enum DelayResult { kTimedOut = 0, kStepNow = 1 };

constexpr WidgetRow kParts[] = {
    {"", "MessageBG", kFrame},
    {"delayMSGframe", "MessageBG", kFrame},
    {"delayMSGframe.delayMSGform", "StepTimeMessage", kPlain},
    {"delayMSGframe.delayMSGform.delayMSG", "StepTimeMessage", kPlain},
    {"delayMSGframe.delayMSGform.delayLEFT", "StepTimeMessage", kPlain},
    {"delayCMDS", "Toolbar", kFrame},
    {"delayCMDS.delayESC", "Escape", kNo, "ESC.ICN"},
    {"delayCMDS.delayOK", "OK", kYes, "OK.ICN"},
};

struct DelayWindow {
  Widget shell = nullptr;
  Form form;
  int seconds_left = 0;
  XtIntervalId timer = 0;
} window;
Question question("x_delay");

void second_passed(XtPointer, XtIntervalId*);

void show_second() {
  LabelSetString(window.form["delayLEFT"], std::to_string(window.seconds_left));
  window.timer = XtAppAddTimeOut(toolkit().context, kSecond_ms, second_passed, nullptr);
}

void second_passed(XtPointer, XtIntervalId*) {
  window.timer = 0;
  if (window.seconds_left-- > 0) return show_second();
  question.answer(kTimedOut);
}

void x_delaydown(int result) {
  mp(3, "x_delaydown: name = %s; DelayRetVal = %d\n", "x_delay", result);
  const BusyScope busy("x_delaydown");
  if (window.timer) XtRemoveTimeOut(std::exchange(window.timer, 0));
  widget_pop_with_those_above(window.shell);
}

}  // namespace

void xdelay_create() {
  window.shell = make_popup_shell("delay_SHELL", GetTextPtr(kText20, kTitle));
  window.form = Form(window.shell, "delay_form", kParts);
  const auto ok = question.command(kOkButton, "DelayCmds", [] { question.answer(kStepNow); });
  question.print_key = question.done_key = ok;
  on_press(window.form["delayOK"], ok);
  on_press(window.form["delayESC"],
           question.command(kEsc, "DelayCmds", [] { question.answer(kErrAborted); }));
  manage(window.form.widget(), true);
}

int x_delay(const char* name, int seconds, std::string_view text) {
  mp(3, "%s: name = %s; delay = %d\n", "x_delay", name, seconds);
  window.seconds_left = seconds;
  Widget message = window.form["delayMSG"];
  const int result = question.ask(text, [&] {
    widget_push(window.shell, window_cursor(kHandCursor), 80, 270);
    show_fitted(message, text, kFont18);
    offer_button(window.form["delayOK"]);
    show_second();
    return 0;
  });
  x_delaydown(result);
  return result;
}

}  // namespace qt7
