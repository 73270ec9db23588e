#include "qt7/gui/toolkit/window/screen_stack.h"

#include <X11/Intrinsic.h>
#include <X11/Shell.h>
#include <X11/StringDefs.h>
#include <Xm/MwmUtil.h>
#include <Xm/Xm.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <ranges>
#include <thread>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/keyboard.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostScreens = 19;

std::vector<ScreenEntry> screens;
std::vector<std::pair<Widget, std::function<void()>>> closable;

const char* name_of(Widget widget) { return widget ? XtName(widget) : ""; }

int grab_module(Widget shell, unsigned long cursor, bool up) {
  if (!toolkit().display) return GrabNotViewable;
  if (up) {
    // Motif keeps its own list of grabs. One that it doesn't know of is lost when a tool tip or the
    // history, which came up earlier, goes down.
    XtVaSetValues(shell, XmNmwmInputMode, MWM_INPUT_FULL_APPLICATION_MODAL, nullptr);
    keep_keyboard();
    XtPopup(shell, XtGrabNone);
  }
  if (!XtWindow(shell)) return GrabNotViewable;
  XRaiseWindow(toolkit().display, XtWindow(shell));
  if (cursor) XDefineCursor(toolkit().display, XtWindow(shell), cursor);
  XSync(toolkit().display, False);
  const bool seen = await_sight(shell);
  if (IsWidgetTop(shell)) take_keyboard(shell);
  return seen ? kOk : GrabNotViewable;
}

void ungrab_module(Widget shell, bool down) {
  if (!toolkit().display) return;
  if (down) {
    XtPopdown(shell);
    XtVaSetValues(shell, XmNmwmInputMode, MWM_INPUT_MODELESS, nullptr);
  }
  FlushAllEvents();
  mp(3, "ungrab_module\n");
}

// The entries are copies, since events that are served meanwhile may push and pop.
int grab_wt(ScreenEntry entry, bool up) {
  if (entry.up) entry.up(entry, up);
  return grab_module(entry.widget, entry.cursor, up);
}

void ungrab_wt(ScreenEntry entry, bool down) {
  if (entry.down) entry.down(entry, down);
  ungrab_module(entry.widget, down);
}

void remove_top(Widget shell, bool pop_down) {
  const ScreenEntry entry = screens.back();
  screens.pop_back();
  ungrab_wt(entry, pop_down);
  // Another screen may have come up while the events were served.
  if (!screens.empty() && screens.back().widget != shell) grab_wt(screens.back(), false);
  // Without a window manager nobody else gives the keyboard back. The shell hands it on to the
  // widget that had it.
  if (pop_down) take_keyboard(screens.empty() ? toolkit().toplevel : screens.back().widget);
}

void move_to(Widget shell, int x, int y) {
  if (x >= 0) XtVaSetValues(shell, XtNx, screen_x(x), XtNy, scaled(y), nullptr);
}

}  // namespace

int Wt_push(const ScreenEntry& entry, int x, int y, int width, int height) {
  const bool stays = IsWidgetTop(entry.widget);
  if (!stays) {
    if (screens.size() >= kMostScreens) assertion_failed("m_widget", 244);
    if (!screens.empty()) ungrab_wt(screens.back(), false);
    screens.push_back(entry);
  }
  mp(3, "%s: call XtSetValues(%s); x = %d; y = %d\n", "Wt_push", name_of(entry.widget), x, y);
  move_to(entry.widget, x, y);
  if (x >= 0 && width != -1 && height != -1 && !std::strcmp(name_of(entry.widget), "input_SHELL"))
    XtVaSetValues(entry.widget, XtNwidth, scaled(width), XtNheight, scaled(height), nullptr);
  const int result = grab_wt(entry, true);
  if (!stays) question_came_up();
  mp(3, "widget_push: %s\n", name_of(entry.widget));
  return result;
}

void widget_push(Widget shell, unsigned long cursor, int x, int y) {
  Wt_push({shell, cursor, {}, {}}, x, y, -1, -1);
}

void widget_pop(Widget shell) {
  if (screens.empty() && !shell) {
    mp(3, "widget_pop:   %s - stack.idx <= 0 WE MAY CRASH SOON\n", name_of(shell));
    std::printf("QT7 Warning: widget_pop %s MAY TERMINATE QT7 SOON\n", name_of(shell));
    return;
  }
  const bool on_top = IsWidgetTop(shell);
  mp(3, "widget_pop: %c %s\n", on_top ? '+' : '-', name_of(shell));
  if (on_top) remove_top(shell, true);
}

void widget_pop_with_those_above(Widget shell) {
  const auto found = std::ranges::find(screens, shell, &ScreenEntry::widget);
  if (found != screens.end()) widget_clear(static_cast<int>(found - screens.begin()));
}

void widget_pop_but_stay_up(Widget shell) {
  if (screens.empty() && !shell) assertion_failed("m_widget", 339);
  if (IsWidgetTop(shell)) return remove_top(shell, false);
  mp(3, "widget_pop_but_stay_up: - %s\n", name_of(shell));
}

void widget_clear(int level) {
  mp(3, "widget_clear: %d >> %d\n", Wt_num(), level);
  while (!screens.empty() && Wt_num() > level) widget_pop(screens.back().widget);
}

void forget_screens() { screens.clear(); }
int Wt_num() { return static_cast<int>(screens.size()); }
Widget top_screen() { return screens.empty() ? nullptr : screens.back().widget; }
bool IsWidgetTop(Widget shell) { return !screens.empty() && screens.back().widget == shell; }

bool IsInputBlock() {
  return !screens.empty() && screens.back().buttons && screens.back().buttons->sensitive == 0;
}

void widget_grab_top(const char* name) {
  mp(3, "widget_grab_top: %s\n", name);
  if (!screens.empty()) grab_wt(screens.back(), false);
}

void widget_ungrab_top(const char* name) {
  mp(3, "widget_ungrab_top: %s\n", name);
  if (!screens.empty()) ungrab_wt(screens.back(), false);
}

void widget_popup(Widget shell, int grab, int x, int y) {
  move_to(shell, x, y);
  keep_keyboard();
  XtPopup(shell, static_cast<XtGrabKind>(grab));
  await_sight(shell);
}

void let_close(Widget shell, std::function<void()> close) {
  closable.emplace_back(shell, std::move(close));
}

bool close_windows_above() {
  bool closed = false;
  Widget top = top_screen();  // a question there lies above the others
  for (const auto& [shell, close] : closable)
    if (IsPopup(shell) && (!top || shell == top)) close(), closed |= !IsPopup(shell);
  return closed;
}

bool await_sight(Widget shell) {
  constexpr int kAttempts = 100;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    FlushAllEvents();
    if (WindowIsViewable(shell)) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return false;
}

int widget_warppointer(Widget widget, int x, int y) {
  if (!widget || !XtWindow(widget)) return -1;
  move_pointer_to(widget, scaled(x), scaled(y));
  mp(3, "widget_warppointer: %s\n", name_of(widget));
  return 0;
}

int widget_entry(std::string_view text, const WidgetResolver& resolve, intptr_t a, intptr_t b,
                 intptr_t c) {
  std::vector<Widget> widgets = resolve(text.substr(std::min<std::size_t>(text.size(), 2)));
  if (widgets.empty()) return 0;
  const Widget first = widgets.front();
  const auto count = static_cast<Cardinal>(widgets.size());
  const auto name = reinterpret_cast<const char*>(a);
  const auto number = [](intptr_t value) { return static_cast<int>(value); };
  const auto last_first = std::views::reverse(widgets);
  switch (text.empty() ? '\0' : text[0]) {
    case 'C':
      for (Widget w : last_first) XtCallCallbacks(w, name, reinterpret_cast<XtPointer>(b));
      break;
    case 'D':
      XtPopdown(first);
      break;
    case 'O':
      widget_pop(first);
      break;
    case 'P':
      widget_push(first, static_cast<unsigned long>(a), number(b), number(c));
      break;
    case 'S':
      for (Widget w : last_first) XtSetSensitive(w, a != 0);
      break;
    case 'U':
      widget_popup(first, number(a), number(b), number(c));
      break;
    case 'W':
      widget_warppointer(first, number(a), number(b));
      break;
    case 'a':
      for (Widget w : last_first)
        XtAddCallback(w, name, reinterpret_cast<XtCallbackProc>(b), reinterpret_cast<XtPointer>(c));
      break;
    case 'm':
      XtManageChildren(widgets.data(), count);
      break;
    case 'r':
      for (Widget w : last_first) XtRemoveAllCallbacks(w, name);
      break;
    case 's':
      for (Widget w : last_first)
        XtSetValues(w, reinterpret_cast<ArgList>(a), static_cast<Cardinal>(b));
      break;
    case 'u':
      XtUnmanageChildren(widgets.data(), count);
      break;
    default:
      assertion_failed("m_widget", 95);
  }
  return static_cast<int>(count);
}

}  // namespace qt7
