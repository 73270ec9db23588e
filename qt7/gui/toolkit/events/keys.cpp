#include "qt7/gui/toolkit/events/keys.h"

#include <X11/Intrinsic.h>
#include <X11/XKBlib.h>

#include <algorithm>
#include <vector>

#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/motif/toolkit.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostKeys = 100;

struct Keys {
  std::vector<std::pair<KeySym, KeyHandler>> table;
  std::vector<std::pair<Widget, std::function<bool(KeySym)>>> diversions;
  std::size_t found = 0;
  bool buttons_on = true;
};
Keys keys;

}  // namespace

void xkey_startup() {
  keys.table.clear();
  WaitSetFunc(KeyPress, [](XEvent& event) { return KeyPressEvent(&event) != 0; });
  for (const int type : {ButtonPress, ButtonRelease})
    WaitSetFunc(type, [](XEvent& event) { return ButtonPressEvent(&event) != 0; });
}

void XKEY_set(KeySym key, KeyHandler handler) {
  if (xkeysym_find(key) == 0)
    keys.table[keys.found].second = std::move(handler);
  else if (keys.table.size() < kMostKeys)
    keys.table.emplace_back(key, std::move(handler));
}

void divert_keys(Widget shell, std::function<bool(KeySym)> takes) {
  keys.diversions.emplace_back(shell, std::move(takes));
}

int xkeysym_find(KeySym key) {
  const auto found = std::find_if(keys.table.begin(), keys.table.end(),
                                  [key](const auto& entry) { return entry.first == key; });
  if (found == keys.table.end()) return -1;
  keys.found = static_cast<std::size_t>(found - keys.table.begin());
  return 0;
}

int xkeycode_find(unsigned keycode, bool shifted) {
  return xkeysym_find(
      XkbKeycodeToKeysym(toolkit().display, static_cast<KeyCode>(keycode), 0, shifted));
}

int KeyPressEvent(XEvent* event) {
  const bool shifted = event->xkey.state & (ShiftMask | LockMask);
  if (xkeycode_find(event->xkey.keycode, shifted) != 0) return 1;
  // The handler may set keys itself.
  const auto [key, handler] = keys.table[keys.found];
  for (const auto& [shell, takes] : keys.diversions)
    if (IsWidgetTop(shell) && takes(key)) return 0;
  return handler(key);
}

int ButtonPressEvent(XEvent* event) {
  const bool idle = !IsWaitOn() && IsEmptyCall();
  if (keys.buttons_on && (idle || Wt_num() > 0) && !IsInputBlock()) return 1;
  XBell(event->xbutton.display, 0);
  return 0;
}

void SetButtonPressEvent(bool on) { keys.buttons_on = on; }
bool GetButtonEventState() { return keys.buttons_on; }

}  // namespace qt7
