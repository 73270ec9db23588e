#include "qyd/windows/dialogs.h"

#include <Xm/XmAll.h>
#include <poll.h>

#include <chrono>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/wait_loop.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/text_viewer.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qyd/station/labels.h"
#include "qyd/station/parts.h"
#include "qyd/station/server_link.h"
#include "qyd/windows/actions.h"
#include "qyd/windows/main_window.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text { kDialogTitle = 128, kHomingHint = 389 };

constexpr Rectangle kDialog = {97, 130, 575, 300};
constexpr int kGap = 5, kButtonTop = kDialog.height - kButtonSize - kGap;
constexpr int kTextBottom = kButtonTop - 3 * kGap;
constexpr int kTurn_ms = 40, kEventsOfATurn = 200;

bool help_is_open = false;

// x and y count from the main window's corner.
void pop_up(Widget shell, int x, int y, XtGrabKind grab) {
  Position left, top;
  XtTranslateCoords(toolkit().mainwin, scaled(x), scaled(y), &left, &top);
  XtVaSetValues(shell, XmNx, std::max<int>(left, 0), XmNy, std::max<int>(top, 0), nullptr);
  raise_shell();
  XtPopup(shell, grab);
  // A window manager takes its time, and what isn't seen can't have the focus.
  wait_until([shell] { return WindowIsViewable(shell); }, 1);
}

}  // namespace

// With a cancel button, and with OK where there is something to agree to.
class Dialog {
 public:
  Dialog(std::string_view text, int text_bottom, const char* color_class, bool has_ok)
      : hint_(has_ok ? kAnswerHint : kHomingHint),
        shell_(make_popup_shell("msg_popup", GetLabText(kDialogTitle))),
        form_(make_form(shell_, "msg", {0, 0, kDialog.width, kDialog.height}, color_class)) {
    MakeLabel(form_, {2 * kGap, kGap, kDialog.width - 4 * kGap, text_bottom - kGap}, text,
              color_class, kFont18);
    MakeSeparator(form_, kButtonTop - 2 * kGap, kDialog.width, color_class);
    usual_ = make_cancel_button(form_, kGap, kButtonTop);
    on_press(usual_, [this] { give(false); });
    if (!has_ok) return;
    usual_ = make_ok_button(form_, kDialog.width - kButtonSize - kGap, kButtonTop);
    on_press(usual_, [this] { give(true); });
  }
  ~Dialog() {
    XtPopdown(shell_);
    XtDestroyWidget(shell_);
    PaintWinfo(0);
  }
  Dialog(const Dialog&) = delete;

  Widget add_field(int y, int length) {
    return usual_ = make_field(form_, "GetResponse", {kDialog.width / 2 - 130, y, 260, 0}, length,
                               [this] { give(true); });
  }
  void show() {
    XtManageChild(form_);
    question_answered();  // the second half of the click that led here is no answer
    pop_up(shell_, kDialog.x, kDialog.y, XtGrabExclusive);
    GrabTheFocus(usual_);
  }
  bool ask() {
    show();
    wait_until([this] { return answer_ || end_requested(); });
    return answer_.value_or(false) && !end_requested();
  }
  bool is_answered() const { return answer_.has_value(); }

 private:
  void give(bool ok) {
    if (!answer_) answer_ = ok;
    question_answered();
  }

  BusyHint hint_;
  Widget shell_, form_, usual_;
  std::optional<bool> answer_;
};

std::string GetResponse(std::string_view prompt, std::string_view initial) {
  constexpr int kFieldTop = kTextBottom - 60;
  Dialog dialog(prompt, kFieldTop - kGap, "QydResponse", true);
  Widget field = dialog.add_field(kFieldTop, kLongestPartName);
  text_set(field, initial);
  return dialog.ask() ? text_value(field) : "";
}

void DisplayHelp(int index) {
  const std::string path = index == kShellHelp ? "/u/qt7/doc/QYD" : "/u/qt7/doc/README";
  const auto show_screen = [](bool on) {
    help_is_open = !on;
    if (current_window()) manage(current_window()->frame(), on);
  };
  Widget viewer = make_text_viewer(
      {.path = path,
       .title = GetTitleDesc(0) + ": " + path,
       .print = [](const std::string& copy) { SendToPrinter(copy, kPrintAndDelete); },
       .answered =
           [show_screen](bool) {
             close_text_viewer();
             show_screen(true);
             focus_next_step();
           }});
  show_screen(!viewer);
  if (!viewer) return tell('"' + path + "\" " + GetLabText(kDoesNotExist));
  pop_up(viewer, -4, 35, XtGrabNone);
  focus_text_viewer();
}

bool is_help_open() { return help_is_open; }

MotifShellWindow::MotifShellWindow() = default;
MotifShellWindow::~MotifShellWindow() = default;

bool MotifShellWindow::ShowError(std::string_view text) {
  if (!ending()) return Dialog(text, kTextBottom, "QydResponse", true).ask();
  return false;
}

void MotifShellWindow::PutButtonMessage(std::string_view text) { show_plate(text); }

void MotifShellWindow::RemoveButtonMessage() { show_plate(""); }

void MotifShellWindow::DisplayHIP(std::string_view text) {
  hmbox_ = std::make_unique<Dialog>(text, kTextBottom, "QydWorkWindow", false);
  hmbox_->show();
}

void MotifShellWindow::RemoveHIP() { hmbox_.reset(); }

bool MotifShellWindow::homing_cancelled() { return hmbox_ && hmbox_->is_answered(); }

bool MotifShellWindow::ending() { return end_requested(); }

double MotifShellWindow::now_s() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void MotifShellWindow::pass_time() {
  CheckMess();
  Display* display = toolkit().display;
  if (display) show_state();
  int served = 0;
  while (display && served < kEventsOfATurn && serve_display()) ++served;
  pollfd events = {display ? ConnectionNumber(display) : -1, POLLIN, 0};
  if (!served) poll(&events, 1, kTurn_ms);
}

bool MotifShellWindow::serve_once(int, bool) {
  if (ending()) WaitSet("end of the system", kErrAborted, true);
  CheckMess();
  show_state();
  return serve_display();
}

}  // namespace qt7::qyd
