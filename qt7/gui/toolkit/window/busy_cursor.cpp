#include "qt7/gui/toolkit/window/busy_cursor.h"

#include <X11/Intrinsic.h>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/help/hint_line.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {
namespace {

constexpr int kBusyHint = 220;

int levels = 0;

void show_cursor(bool busy) {
  the_toolkit_host().busy_changed(busy);
  Widget window = toolkit().mainwin;
  if (!window || !XtWindow(window)) return;
  if (busy)
    XDefineCursor(toolkit().display, XtWindow(window), window_cursor(kBusyCursor));
  else
    XUndefineCursor(toolkit().display, XtWindow(window));
}

void synchronously(void (*change)(const char*), const char* name) {
  Display* display = toolkit().display;
  if (!display) return change(name);
  XSynchronize(display, True);
  change(name);
  XSynchronize(display, False);
}

}  // namespace

void WaitOn(const char* name) {
  ++levels;
  mp(3, "WaitOn [%d]: %s\n", levels, name);
  if (levels == 1) show_cursor(true);
  push_arm(name, GetTextPtr(kText20, kBusyHint));
  FlushAllEvents();
}

void WaitOff(const char* name) {
  if (levels == 0) return mp(5, "WaitOff: %s wasn't busy\n", name);
  --levels;
  mp(1, "%s: [%d] %s\n", "WaitOff", levels, name);
  if (levels == 0) show_cursor(false);
  pop_arm();
  FlushAllEvents();
}

void ForceWaitOn(const char* name) { synchronously(WaitOn, name); }
void ForceWaitOff(const char* name) { synchronously(WaitOff, name); }
bool IsWaitOn() { return levels != 0; }

}  // namespace qt7
