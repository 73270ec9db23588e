#include "qyd/prtalert/alert_window.h"

#include <Xm/XmAll.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/keyboard.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7::alert {
namespace {

using namespace std::chrono_literals;

constexpr int kLeft = 100, kTop = 180, kWidth = 600, kHeight = 300, kMargin = 15, kGap = 8;
constexpr int kTurnsToLook = 25;
constexpr int kHeadingHeight = 60, kDetailHeight = 50, kButtonWidth = 170, kButtonHeight = 48;

struct Face {
  const char *color_class, *icon;
};
Face face_of(ServerCode answer) {
  return answer == kFlush   ? Face{"Escape", "ESC.ICN"}
         : answer == kRetry ? Face{"OK", "RESET.ICN"}
                            : Face{"Help", "OK.ICN"};
}

// Keeps the pointer in the window, at stations that ask for that. Another program may hold it for
// as long as it likes, and the question can be answered without.
void restrain_pointer(Widget shell) {
  constexpr int kTries = 6;
  if (!std::getenv("PRTALERTRESTRAIN")) return;
  Display* display = XtDisplay(shell);
  const Window window = XtWindow(shell);
  for (int n = 0; n < kTries && XGrabPointer(display, window, True, 0, GrabModeAsync, GrabModeAsync,
                                             window, None, CurrentTime) != GrabSuccess;
       ++n) {
    XLowerWindow(display, window);
    XFlush(display);
    std::this_thread::sleep_for(500ms);
  }
  XSync(display, False);
  XRaiseWindow(display, window);
}

// Until it is answered nothing is printed.
void stay_in_sight(Widget shell) {
  if (!is_covered_by_the_system(shell)) return;
  XRaiseWindow(XtDisplay(shell), XtWindow(shell));
  question_came_up();
}

}  // namespace

AlertWindow::AlertWindow(const std::vector<Answer>& answers)
    : shell_(make_popup_shell("PrtAlert", "Printer Error")),
      form_(XtVaCreateWidget("PrtAlertForm", xmFormWidgetClass, shell_, XmNwidth, scaled(kWidth),
                             XmNheight, scaled(kHeight), XmNresizePolicy, XmRESIZE_NONE, nullptr)),
      heading_(add_label("heading", "Escape", XmALIGNMENT_CENTER)),
      detail_(add_label("detail", "MessageBG", XmALIGNMENT_CENTER)) {
  SetLabelFGBG(form_, "MessageBG", kAddLabel, kBlack, kGray);
  place(heading_, 0, 0, kWidth, kHeadingHeight);
  place(detail_, kMargin, kHeadingHeight + kGap, kWidth - 2 * kMargin, kDetailHeight);
  for (const Answer& answer : answers) {
    const Face face = face_of(answer.code);
    Widget button = make_button(form_, answer.name, face.color_class, face.icon, answer.label);
    on_press(button, [this, row = rows_.size()] { pressed_ = row; });
    rows_.push_back({button, add_label("effect", "MessageBG", XmALIGNMENT_BEGINNING)});
  }
  XtManageChild(form_);
}

std::optional<ServerCode> AlertWindow::ShowError(const Question& question,
                                                 const std::function<bool()>& still_wanted) {
  Widget usual = lay_out(question);
  FlushAllEvents();  // late presses belong to the question before
  pressed_.reset();
  widget_popup(shell_, XtGrabExclusive, kLeft, kTop);
  restrain_pointer(shell_);
  GrabTheFocus(usual);
  question_came_up();
  for (int turn = 1; !pressed_ && still_wanted(); ++turn, FlushAllEvents()) {
    std::this_thread::sleep_for(20ms);
    if (turn % kTurnsToLook == 0) stay_in_sight(shell_);
  }
  const std::optional<std::size_t> row = pressed_;
  question_answered();
  XUngrabPointer(toolkit().display, CurrentTime);
  XtPopdown(shell_);
  XSync(toolkit().display, False);  // gone, before the answer is told
  FlushAllEvents();
  if (!row) return {};
  std::printf("\n%s\n", question.answers[*row].label.c_str());
  return question.answers[*row].code;
}

Widget AlertWindow::add_label(const char* name, const char* color_class, int alignment) {
  Widget label = XtVaCreateManagedWidget(name, xmLabelWidgetClass, form_, XmNalignment, alignment,
                                         XmNrecomputeSize, False, nullptr);
  SetLabelFGBG(label, color_class, kAddLabel, kBlack, kGray);
  return label;
}

// Gives the button of the usual answer. A button keeps its place when another one is hidden.
Widget AlertWindow::lay_out(const Question& question) {
  constexpr int kEffectLeft = 2 * kMargin + kButtonWidth;
  show_fitted(heading_, question.heading, kFont24);
  show_fitted(detail_, question.detail, kFont14);
  Widget usual = nullptr;
  int y = kHeadingHeight + kDetailHeight + 2 * kGap;
  for (std::size_t n = 0; n < rows_.size(); ++n, y += kButtonHeight + kGap) {
    const Answer& answer = question.answers[n];
    place(rows_[n].button, kMargin, y, kButtonWidth, kButtonHeight);
    place(rows_[n].effect, kEffectLeft, y, kWidth - kEffectLeft - kMargin, kButtonHeight);
    show_fitted(rows_[n].effect, answer.effect, kFont14);
    manage(rows_[n].button, !answer.effect.empty());
    if (answer.code == question.usual_answer) usual = rows_[n].button;
  }
  return usual;
}

}  // namespace qt7::alert
