#include "qyd/windows/work_window.h"

#include <Xm/Xm.h>

#include <list>

#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qyd/station/labels.h"
#include "qyd/station/state.h"
#include "qyd/windows/dialogs.h"
#include "qyd/windows/main_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kCurrentPart = 68,
  kHelpHint = 188,
  kMergeName = 336,
  kMergeWithoutMonitor = 337,
  kNoPartLoaded = 388
};

constexpr int kEdge = 3, kHeaderHeight = 32, kToolbarHeight = 80, kBigTitleWidth = 250;
constexpr int kOkFromRight = 77;
constexpr Rectangle kBigArea = {0, 46, kMainWidth, 462};

// Never destroyed: at the program's end the display may be gone.
std::list<WorkWindow>& windows = *new std::list<WorkWindow>;

void hide_current_window() {
  if (current_window()) XtUnmanageChild(current_window()->frame());
}

}  // namespace

WorkWindow::WorkWindow(const char* name, int title, int hint, bool is_big)
    : name_(name),
      hint_(hint),
      area_(is_big ? kBigArea : kWorkArea),
      frame_(make_form(toolkit().mainwin, name, area_, "QydWorkWindow")) {
  XtVaSetValues(frame_, XmNshadowType, XmSHADOW_IN, XmNshadowThickness, 2, nullptr);
  const int width = area_.width - 2 * kEdge, title_width = is_big ? kBigTitleWidth : width;
  MakeLabel(frame_, {kEdge, kEdge, title_width, kHeaderHeight}, GetLabText(title), "QydTitle",
            kFont18);
  const Rectangle beside = {kEdge + title_width, kEdge, width - title_width, kHeaderHeight};
  const Rectangle below = {kEdge, kEdge + kHeaderHeight, width, kHeaderHeight};
  second_line_ = MakeLabel(frame_, is_big ? beside : below, part_line(), "QydCurrPart");
  toolbar_ = make_form(frame_, "toolbar",
                       {kEdge, area_.height - kEdge - kToolbarHeight, width, kToolbarHeight},
                       "QydWorkToolbar");
}

WorkWindow::~WorkWindow() { XtDestroyWidget(frame_); }

void WorkWindow::set_second_line(std::string_view text, const char* color_class) {
  colour(second_line_, color_class);
  show_fitted(second_line_, text, kFont14);
}

void WorkWindow::add_line(int row, const std::string& name, const std::string& value) {
  const int y = 78 + 30 * row;
  MakeLabel(frame_, {20, y, 190, 27}, name, "QydWorkWindow", kFont18, Align::kLeft);
  MakeLabel(frame_, {215, y, 345, 27}, value, "QydValue", kFont18, Align::kLeft);
}

void WorkWindow::add_merge_line(int row) {
  if (const int merge = MergeStatus(); merge >= 0)
    add_line(row, GetLabText(kMergeName), GetLabText(kMergeWithoutMonitor + merge));
}

void WorkWindow::add_cancel(Action action) {
  on_action(cancel_ = make_cancel_button(toolbar_, 5, kButtonTop), std::move(action));
}

void WorkWindow::add_ok(Action action) {
  on_action(ok_ = make_ok_button(toolbar_, area_.width - kOkFromRight, kButtonTop),
            std::move(action));
}

void WorkWindow::add_help(int index) {
  on_action(MakeButtonUI(toolbar_, 76, kButtonTop, "BigHelp", kHelpHint, "HELP.QYD"),
            [index] { DisplayHelp(index); });
}

void WorkWindow::show(Widget with_focus) {
  with_focus_ = with_focus;
  XtManageChild(toolbar_);
  XtManageChild(frame_);
}

void WorkWindow::focus() {
  if (Widget first = with_focus_ ? with_focus_ : ok_ ? ok_ : cancel_) GrabTheFocus(first);
}

void WorkWindow::show_busy(bool busy) {
  set_usable(ok_, !busy);
  set_usable(cancel_, !busy);
}

WorkWindow& open_window(const char* name, int title, int hint) {
  hide_current_window();
  return windows.emplace_back(name, title, hint);
}

WorkWindow& open_big_window(const char* name, int title, int hint) {
  hide_current_window();
  return windows.emplace_back(name, title, hint, true);
}

WorkWindow* current_window() { return windows.empty() ? nullptr : &windows.back(); }

void close_window() {
  windows.pop_back();
  if (current_window()) XtManageChild(current_window()->frame());
}

std::string part_line() {
  if (state().Selection.empty()) return GetLabText(kNoPartLoaded);
  return GetLabText(kCurrentPart) + " \"" + state().Selection + '"';
}

}  // namespace qt7::qyd
