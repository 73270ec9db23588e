// Asks the operator to take a missed touch by hand: "pointpopup ERROR-TEXT". The link process
// starts it, writes a byte to its standard input for each point, and reads the choice from its exit
// status.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "ctl/point_popup.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/gui/toolkit/window/keyboard.h"
#include "qt7/ipc/screen_journal.h"
// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7::ctl {
namespace {

constexpr int kLeft = 200, kTop = 200, kWidth = 400, kHeight = 210, kBorder = 5;
constexpr int kMargin = 10, kFirstRow = 60, kRowStep = 50, kRowHeight = 44;
constexpr unsigned long kWatch_ms = 100;

constexpr struct {
  const char *name, *color_class, *icon, *caption;
  PopupChoice choice;
} kChoices[] = {{"pointABORT", "ESC", "ESC.ICN", "Abort to QT7 Error Recovery", kAbortChoice},
                {"pointMANUAL", "Help", "MEAS_HIT.ICN", "Take a Manual Point, Then Press OKAY",
                 kManualPointChoice},
                {"pointOK", "OK", "OK.ICN", "OKAY", kOkayChoice}};

struct {
  Widget okay = nullptr;
  std::string error;
  bool is_seen = false, has_point = false;
} popup;

bool display_opens() {
  if (Display* display = XOpenDisplay(nullptr)) return XCloseDisplay(display), true;
  std::puts("Could not open the display.");
  std::puts("Be sure your DISPLAY var set in your enviroment.");
  std::puts("It should be set to <machinename>:0. e.g. unix:0");
  return false;
}

void build(Widget form) {
  SetLabelFGBG(form, "MessageBG", kForgetLabel, kFrame.foreground, kFrame.background);
  Widget text = XtVaCreateManagedWidget("pointMSG", xmLabelWidgetClass, form, XmNrecomputeSize,
                                        False, nullptr);
  SetLabelFGBG(text, "ErrorMessage", kForgetLabel, kNo.foreground, kNo.background);
  place(text, kMargin, kBorder, kWidth - 2 * kMargin, kFirstRow - 2 * kBorder);
  show_fitted(text, popup.error, kFont14);
  for (int row = 0; const auto& [name, color_class, icon, caption, choice] : kChoices) {
    Widget button = make_button(form, name, color_class, icon, caption);
    XtVaSetValues(button, XmNrecomputeSize, False, nullptr);
    place(button, kMargin, kFirstRow + kRowStep * row++, kWidth - 2 * kMargin, kRowHeight);
    on_press(button, [answer = choice] {
      if (popup.has_point || answer == kAbortChoice) end_plain_program(answer);
    });
    set_usable(button, choice != kOkayChoice);  // the middle one says what to do, so it isn't pale
    if (choice == kOkayChoice) popup.okay = button;
  }
}

// The measuring window must not cover it.
void stay_on_top(XtPointer, XtIntervalId*) {
  const Toolkit& kit = toolkit();
  XRaiseWindow(kit.display, XtWindow(kit.toplevel));
  if (!popup.is_seen && (popup.is_seen = WindowIsViewable(kit.mainwin))) {
    offer_no_button(kit.mainwin);
    question_came_up();
    journal_question("PointNotFound", popup.error);
  }
  XtAppAddTimeOut(kit.context, kWatch_ms, stay_on_top, nullptr);
}

void hear_link(XtPointer, int*, XtInputId* input) {
  if (char point; read(STDIN_FILENO, &point, 1) != 1) {
    XtRemoveInput(*input);
    return end_plain_program(kAbortChoice);
  }
  popup.has_point = true;
  set_usable(popup.okay, true);
  journal_question("PointTaken", "");
}

}  // namespace
}  // namespace qt7::ctl

int main(int argc, char** argv) {
  using namespace qt7;
  using namespace qt7::ctl;
  if (argc != 2) return std::fputs("Usage: pointpopup <error text>\n", stderr), kAbortChoice;
  if (!display_opens()) return kAbortChoice;
  popup.error = argv[--argc];
  build(
      start_plain_program(argc, argv, {"PointNotFound", "Servo Error Recovery", kWidth, kHeight}));
  const Toolkit& kit = toolkit();
  XtVaSetValues(kit.toplevel, XmNiconName, "Servo", XmNx, screen_x(kLeft), XmNy, scaled(kTop),
                XmNborderWidth, scaled(kBorder), nullptr);
  keep_keyboard();
  XtAppAddTimeOut(kit.context, 0, stay_on_top, nullptr);
  XtAppAddInput(kit.context, STDIN_FILENO, reinterpret_cast<XtPointer>(XtInputReadMask), hear_link,
                nullptr);
  const int choice = run_plain_program();
  std::fflush(stdout);
  std::_Exit(choice);  // nothing that runs at the end may change it
}
