#include "qt7/screens/measure/counter_window.h"

#include <X11/Intrinsic.h>

#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/link/controller.h"
#include "qt7/screens/common/readout.h"

namespace qt7 {
namespace {

constexpr int kTitleText = 221;

constexpr WidgetRow kParts[] = {
    {"", "MainWindow", kPlain},
    {"counterCOUNTER", "Counters", kNotice},
    {"counterCMDS", "Toolbar", kFrame},
    {"counterCMDS.counterHELP", "Help", kAction, "HELP.ICN"},
    {"counterCMDS.counterOK", "OK", kYes, "OK.ICN"},
};

struct CounterWindow {
  Widget shell = nullptr;
  PositionReadout readout;
  bool shown = false;
} CN;

// The screens behind it get neither positions nor errors of the machine.
int CN_counter(int event, CounterLevel& level) {
  if (!CN.shown) return 0;
  if (event == kNewPosition) CN.readout.show(level);
  return event == kNewPosition || event < 0;
}

void CN_off() {
  if (std::exchange(CN.shown, false)) XtPopdown(CN.shell);
}

void CN_init() {
  CN.shell = make_popup_shell("counter_SHELL", GetTextPtr(kText20, kTitleText));
  const Form form(CN.shell, "counterFORM", kParts);
  CN.readout.attach(form["counterCOUNTER"]);
  on_press(form["counterHELP"], [] { help_entry("COUNTER"); });
  on_press(form["counterOK"], [] {
    question_answered();
    CN_off();
    GrabTheFocus(toolkit().toplevel);
  });
  manage(form.widget(), true);
  index_counter(0, CN_counter, 0, kMeasuringOff, "CN_counter");
}

}  // namespace

int CN_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_ENDSESSION, CN.shown = false;
  if (command == QT_INIT) CN_init();
  if (command == QT_ENDSESSION) CN_off();
  return result;
}

int CN_on() {
  if (!std::exchange(CN.shown, true)) widget_popup(CN.shell, XtGrabNone, 300, 100);
  return 0;
}

void CN_toggle() { CN.shown ? CN_off() : void(CN_on()); }

}  // namespace qt7
