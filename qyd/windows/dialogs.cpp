#include "qyd/windows/dialogs.h"

#include <Xm/XmAll.h>
#include <poll.h>

#include <chrono>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/text_viewer.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/keyboard.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qyd/station/labels.h"
#include "qyd/station/parts.h"
#include "qyd/station/server_link.h"
#include "qyd/windows/actions.h"
#include "qyd/windows/lists.h"
#include "qyd/windows/main_window.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text { kDialogTitle = 128, kNotPrinted = 186, kHomingHint = 389, kStopHint = 437 };

constexpr Rectangle kDialog = {97, 130, 575, 300}, kListDialog = {25, 40, 720, 470};
constexpr int kGap = 5;
constexpr int button_top(Rectangle dialog) { return dialog.height - kButtonSize - kGap; }
constexpr int kTextBottom = button_top(kDialog) - 3 * kGap;
constexpr int kTurn_ms = 40, kEventsOfATurn = 200;

bool help_is_open = false;

// x and y count from the main window's corner.
void place_above_shell(Widget popup, int x, int y) {
  Position left, top;
  XtTranslateCoords(toolkit().mainwin, scaled(x), scaled(y), &left, &top);
  XtVaSetValues(popup, XmNx, std::max<int>(left, 0), XmNy, std::max<int>(top, 0), nullptr);
  if (!keep_keyboard()) raise_shell();  // not over the window that somebody types into
}

// Whether there was anything.
bool serve_what_waits() {
  CheckMess();
  if (toolkit().display) show_state();
  int served = 0;
  while (toolkit().display && served < kEventsOfATurn && serve_display()) ++served;
  return served > 0;
}

void print_and_remove(const std::string& copy) {
  if (!print_file(copy)) tell(GetLabText(kNotPrinted));
  remove_file(copy);
}

}  // namespace

// With a cancel button, and with OK where there is something to agree to.
class Dialog {
 public:
  Dialog(std::string_view text, int text_bottom, const char* color_class, int hint = kAnswerHint,
         Rectangle place = kDialog)
      : hint_(hint),
        place_(place),
        shell_(make_popup_shell("msg_popup", GetLabText(kDialogTitle))),
        form_(make_form(shell_, hint == kStopHint ? "progress" : "msg",
                        {0, 0, place.width, place.height}, color_class)),
        label_(MakeLabel(form_, {2 * kGap, kGap, place.width - 4 * kGap, text_bottom - kGap}, text,
                         color_class, kFont18)) {
    Widget bar =
        make_form(form_, "bar", {0, button_top(place) - kGap, place.width, kButtonSize + 2 * kGap},
                  "QydWorkToolbar");
    XtManageChild(bar);
    usual_ = make_cancel_button(bar, kGap, kGap);
    on_press(usual_, [this] { give(false); });
    XtVaSetValues(form_, XmNcancelButton, usual_, nullptr);  // of the Escape key
    if (hint != kAnswerHint) return;
    usual_ = make_ok_button(bar, place.width - kButtonSize - kGap, kGap);
    on_press(usual_, [this] { give(true); });
  }
  ~Dialog() {
    widget_pop(shell_);
    XtDestroyWidget(shell_);
    PaintWinfo(0);
  }
  Dialog(const Dialog&) = delete;

  Widget add_field(int y, int length) {
    return usual_ = make_field(form_, "GetResponse", {kDialog.width / 2 - 130, y, 260, 0}, length,
                               [this] { give(true); });
  }
  void add_list(int y, const std::vector<std::string>& rows) {
    ListBox list;
    list.make(form_, "rows",
              {2 * kGap, y, place_.width - 4 * kGap, button_top(place_) - 3 * kGap - y});
    list.FillListWidget(rows, false);
    list.DeselectList();
  }
  // Drawn at once: who shows progress serves no events until his next text wipes this one.
  void set_text(std::string_view text) {
    show_fitted(label_, text, kFont18);
    XmUpdateDisplay(label_);
  }
  void show(bool ok_has_a_price = false) {
    XtManageChild(form_);
    place_above_shell(shell_, place_.x, place_.y);
    widget_push(shell_, window_cursor(kArrowCursor), -1, -1);
    ok_has_a_price ? offer_no_button(form_) : GrabTheFocus(usual_);
  }
  bool ask(bool ok_has_a_price = false) {
    show(ok_has_a_price);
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
  Rectangle place_;
  Widget shell_, form_, label_, usual_;
  std::optional<bool> answer_;
};

std::string GetResponse(std::string_view prompt, std::string_view initial) {
  constexpr int kFieldTop = kTextBottom - 60;
  Dialog dialog(prompt, kFieldTop - kGap, "QydResponse");
  Widget field = dialog.add_field(kFieldTop, kLongestPartName);
  text_set(field, initial);
  return dialog.ask() ? text_value(field) : "";
}

bool ask_with_list(std::string_view text, const std::vector<std::string>& rows) {
  constexpr int kListTop = 160;
  if (end_requested()) return false;
  Dialog dialog(text, kListTop - kGap, "QydResponse", kAnswerHint, kListDialog);
  dialog.add_list(kListTop, rows);
  return dialog.ask(true);
}

ProgressBox::ProgressBox()
    : box_(std::make_unique<Dialog>("", kTextBottom, "QydWorkWindow", kStopHint)) {
  box_->show();
}

ProgressBox::~ProgressBox() = default;

bool ProgressBox::show(std::string_view text) {
  box_->set_text(text);
  serve_what_waits();
  return !box_->is_answered();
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
       .print = [](const std::string& copy) { request([copy] { print_and_remove(copy); }); },
       .answered =
           [show_screen](bool) {
             close_text_viewer();
             show_screen(true);
             focus_next_step();
           }});
  show_screen(!viewer);
  if (!viewer) return tell('"' + path + "\" " + GetLabText(kDoesNotExist));
  place_above_shell(viewer, -4, 35);
  XtPopup(viewer, XtGrabNone);
  await_sight(viewer);
  focus_text_viewer();
}

bool is_help_open() { return help_is_open; }

MotifShellWindow::MotifShellWindow() = default;
MotifShellWindow::~MotifShellWindow() = default;

bool MotifShellWindow::ShowError(std::string_view text, bool ok_has_a_price) {
  if (!ending()) return Dialog(text, kTextBottom, "QydResponse").ask(ok_has_a_price);
  return false;
}

void MotifShellWindow::PutButtonMessage(std::string_view text) { show_plate(text); }

void MotifShellWindow::RemoveButtonMessage() { show_plate(""); }

void MotifShellWindow::DisplayHIP(std::string_view text) {
  hmbox_ = std::make_unique<Dialog>(text, kTextBottom, "QydWorkWindow", kHomingHint);
  hmbox_->show();
}

void MotifShellWindow::RemoveHIP() { hmbox_.reset(); }

bool MotifShellWindow::homing_cancelled() { return hmbox_ && hmbox_->is_answered(); }

bool MotifShellWindow::ending() { return end_requested(); }

double MotifShellWindow::now_s() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void MotifShellWindow::pass_time() {
  if (serve_what_waits()) return;
  pollfd events = {toolkit().display ? ConnectionNumber(toolkit().display) : -1, POLLIN, 0};
  poll(&events, 1, kTurn_ms);
}

bool MotifShellWindow::serve_once(int, bool) {
  if (ending()) WaitSet("end of the system", kErrAborted, true);
  CheckMess();
  show_state();
  return serve_display();
}

}  // namespace qt7::qyd
