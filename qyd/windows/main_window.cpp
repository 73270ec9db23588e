#include "qyd/windows/main_window.h"

#include <X11/IntrinsicP.h>
#include <Xm/Protocols.h>
#include <Xm/XmAll.h>

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/password.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qyd/startup/machine.h"
#include "qyd/station/labels.h"
#include "qyd/station/next_step.h"
#include "qyd/station/server_link.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"
#include "qyd/windows/actions.h"
#include "qyd/windows/dialogs.h"
#include "qyd/windows/menus.h"
#include "qyd/windows/part_load.h"
#include "qyd/windows/status_window.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kFirstHint = 54,
  kPleaseWait = 173,
  kLoading = 184,
  kFirstCaption = 360,
  kHowToEnd = 370,
  kCheckingController = 371
};

void S_poweron() {
  const ButtonMessage plate(GetLabText(kCheckingController));
  check_power();
}

void S_cmminit() {
  if (Password(right::kInitialiseMachine)) initialise_machine();
}

constexpr struct {
  const char *color_class, *icon;
  void (*action)();
} BT[kMainButtons] = {
    {"Qyd1", "PWR_ON_OFF.QYD", S_poweron},
    {"Qyd2", "INITIALIZE.QYD", S_cmminit},
    {"Qyd3", "LOAD_PROG.QYD", open_part_load},
    {"Qyd4", "EXECUTE.QYD", [] { open_menu(Menu::kExecute); }},
    {"Qyd5", "PAUSE.QYD", open_pause_window},
    {"Qyd6", "STATUS.QYD", open_status_window},
    {"Qyd7", "HELP.QYD", [] { DisplayHelp(kShellHelp); }},
    {"Qyd8", "UTILITIES.QYD", [] { open_menu(Menu::kUtilities); }},
    {"Qyd9", "FILE_UTIL.QYD", [] { open_menu(Menu::kFiles); }},
    {"Qyd10", "PROG_FUNCT.QYD", [] { open_menu(Menu::kProgram); }},
};
constexpr int kLeftColumn = 30, kRightColumn = 690, kFirstRow = 56, kRowStep = 96;
constexpr int kCaptionWidth = 200, kCaptionMargin = 6;
constexpr int kHintTop = 510, kLeastHintHeight = 26;

// All that the window shows of the state.
struct Shown {
  Panel panel;
  bool busy = false, loading = false;
  const WorkWindow* window = nullptr;  // it covers the captions
  int hint = 0;
  std::string part;

  bool operator==(const Shown&) const = default;
};

struct {
  Widget button[kMainButtons], caption[kMainButtons], lamp[kLamps];
  Widget title, part, captions, hint, wait_frame, plate, loading;
  int pointed_hint = 0, busy_hint = kPleaseWait;
  std::optional<Shown> shown;
} window;

void make_row(int row) {
  Widget form = toolkit().mainwin;
  const bool left = row < kLamps;
  const int y = kFirstRow + row % kLamps * kRowStep;
  window.button[row] = MakeButtonUI(form, left ? kLeftColumn : kRightColumn, y, BT[row].color_class,
                                    kFirstHint + row, BT[row].icon);
  on_action(window.button[row], BT[row].action);
  const int x = left ? kCaptionMargin : kWorkArea.width - kCaptionMargin - kCaptionWidth;
  window.caption[row] = MakeLabel(window.captions, {x, y - kWorkArea.y + 13, kCaptionWidth, 40}, "",
                                  "QydMainWindow", kFont18, left ? Align::kLeft : Align::kRight);
  if (!left) return;
  window.lamp[row] =
      XtVaCreateManagedWidget("lamp", xmPushButtonWidgetClass, form, XmNlabelType, XmPIXMAP,
                              XmNhighlightThickness, 0, XmNsensitive, False, nullptr);
  move_to(window.lamp[row], {kLeftColumn - 23, y + 25, 16, 16});
}

Widget make_plate(Rectangle where, const char* name) {
  Widget plate = XtVaCreateWidget(name, xmLabelWidgetClass, toolkit().mainwin, nullptr);
  move_to(plate, where);
  colour(plate, "QydLoading");
  name_window(plate);
  return plate;
}

void paint_plate(Widget plate, std::string_view text) {
  if (!toolkit().display) return;
  show_fitted(plate, text, kFont18);
  manage(plate, !text.empty());
  if (!text.empty() && XtWindow(plate)) XRaiseWindow(toolkit().display, XtWindow(plate));
}

int resting_hint() {
  if (Wt_num() > 0 && window.busy_hint == kPleaseWait) return kAnswerHint;  // a password
  if (is_busy() || !state().panel.usable[kPauseButton]) return window.busy_hint;
  return current_window() ? current_window()->hint() : next_step(measuring()).hint;
}

void paint(const Shown& now) {
  for (int row = 0; row < kMainButtons; ++row) {
    set_usable(window.button[row], now.panel.usable[row] && !now.busy && !now.window);
    colour(window.caption[row], now.panel.usable[row] ? "QydMainWindow" : "QydPale");
  }
  for (int row = 0; row < kLamps; ++row)
    colour(window.lamp[row], now.panel.lamp[row] ? "QydIndicatorON" : "QydIndicatorOFF");
  manage(window.captions, !now.window);
  show_fitted(window.part, part_line(), kFont18);
  paint_plate(window.loading, now.loading ? GetLabText(kLoading) : "");
  if (current_window()) current_window()->show_busy(now.busy);
  XDefineCursor(toolkit().display, XtWindow(toolkit().toplevel),
                window_cursor(now.busy ? kBusyCursor : kArrowCursor));
}

}  // namespace

void CreateWorkWidgets() {
  Widget form = toolkit().mainwin;
  colour(form, "QydMainWindow");
  window.title = MakeLabel(form, {0, 0, 220, 44}, "", "QydTKLogo", kFont18);
  window.part = MakeLabel(form, {220, 0, 335, 44}, "", "QydTKLogo", kFont18);
  Widget logo = XtVaCreateManagedWidget("logo", xmLabelWidgetClass, form, XmNalignment,
                                        XmALIGNMENT_END, XmNmarginWidth, scaled(28),
                                        XmNmarginHeight, 0, XmNhighlightThickness, 0, nullptr);
  move_to(logo, {555, 0, 215, 44});
  SetPixmapFGBG(logo, "QydTKLogo", "LOGO.ICN", kIconButton, kWhite, kBlue);
  window.captions = make_form(form, "captions", kWorkArea, "QydMainWindow");
  for (int row = 0; row < kMainButtons; ++row) make_row(row);
  window.hint = XtVaCreateManagedWidget("Winfo", xmLabelWidgetClass, form, nullptr);
  // On a small screen a window manager's frame leaves less than the window's height.
  const int bottom = std::min(kMainHeight, unscaled(usable_height()));
  move_to(window.hint, {0, kHintTop, kMainWidth, std::max(bottom - kHintTop, kLeastHintHeight)});
  colour(window.hint, "QydLargeHint");
  constexpr Rectangle kPlate = {120, 238, 545, 80};
  window.wait_frame = make_plate(kWorkArea, "wait");
  window.plate = make_plate(kPlate, "lbl");
  window.loading = make_plate(kPlate, "loading");
  XmAddWMProtocolCallback(
      toolkit().toplevel, XInternAtom(toolkit().display, "WM_DELETE_WINDOW", False),
      [](Widget, XtPointer, XtPointer) { PaintWinfo(kHowToEnd); }, nullptr);
  repaint_texts();
  XtManageChild(form);
}

void repaint_texts() {
  XtVaSetValues(toolkit().toplevel, XmNtitle, GetTitleDesc(0).c_str(), nullptr);
  show_fitted(window.title, GetTitleDesc(0), kFont18);
  for (int row = 0; row < kMainButtons; ++row)
    show_fitted(window.caption[row], GetLabText(kFirstCaption + row), kFont18);
  window.shown.reset();
}

void show_state() {
  if (!window.hint || !XtWindow(window.hint)) return;
  Shown now = {state().panel,
               is_busy(),
               measuring().LoadingQT7(),
               current_window(),
               window.shown ? window.shown->hint : 0,
               state().Selection};
  if (now != window.shown) {
    window.pointed_hint = 0;  // a button that has gone pale isn't told when the pointer leaves it
    paint(now);
  }
  const int hint = window.pointed_hint ? window.pointed_hint : resting_hint();
  if (std::exchange(now.hint, hint) != hint) show_fitted(window.hint, GetLabText(hint), kFont18);
  window.shown = now;
}

void PaintWinfo(int hint) { window.pointed_hint = hint; }

BusyHint::BusyHint(int hint) : before_(std::exchange(window.busy_hint, hint)) {}

BusyHint::~BusyHint() { window.busy_hint = before_; }

void PutLabelMessage(std::string_view text) { paint_plate(window.wait_frame, text); }

void show_plate(std::string_view text) { paint_plate(window.plate, text); }

void raise_shell() {
  Widget top = toolkit().toplevel;
  XMapRaised(toolkit().display, XtWindow(top));
  for (Widget popup : std::span(top->core.popup_list, top->core.num_popups))
    if (IsPopup(popup)) XRaiseWindow(toolkit().display, XtWindow(popup));
}

void lower_shell() { XLowerWindow(toolkit().display, XtWindow(toolkit().toplevel)); }

void focus_next_step() {
  show_state();
  if (current_window()) return current_window()->focus();
  if (!measuring().AnyBodyRunning() && !measuring().LoadingQT7())
    GrabTheFocus(window.button[next_step(measuring()).button]);
}

}  // namespace qt7::qyd
