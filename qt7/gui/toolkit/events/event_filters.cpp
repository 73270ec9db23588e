#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/toolkit_host.h"
#include "qt7/gui/toolkit/window/keyboard.h"

#include <X11/Intrinsic.h>

#include <array>
#include <utility>

namespace qt7 {
namespace {

std::array<EventFilter, LASTEvent> filters;

void pass_on(XEvent& event) {
  follow_keyboard(event);
  if (is_second_press(event)) return;
  // Extensions have types behind those of the protocol, which nobody filters.
  if (event.type >= 0 && event.type < LASTEvent && filters[event.type] &&
      !filters[event.type](event))
    return;
  XtDispatchEvent(&event);
}

}  // namespace

void WaitSetFunc(int event_type, EventFilter filter) {
  if (event_type >= 0 && event_type < LASTEvent) filters[event_type] = std::move(filter);
}

void FilterEvents(long mask, bool dispatch) {
  const Toolkit& kit = toolkit();
  if (!kit.display) return;
  XFlush(kit.display);
  XEvent event;
  if (mask == -1) {
    // Not XCheckMaskEvent: it never returns messages of the window manager and of selections.
    while (XtAppPending(kit.context) & XtIMXEvent) {
      XNextEvent(kit.display, &event);
      if (dispatch) pass_on(event);
    }
    return;
  }
  while (XCheckMaskEvent(kit.display, mask, &event))
    if (dispatch) pass_on(event);
}

void FlushAllEvents() {
  FilterEvents(-1, true);
  the_toolkit_host().drop_other_events();
}

void FlushWindowEvents(unsigned long window) {
  Display* display = toolkit().display;
  if (!display || !window) return;
  XFlush(display);
  XEvent event;
  while (XCheckWindowEvent(display, window, -1, &event)) pass_on(event);
}

void ring_bell() {
  if (toolkit().display) XBell(toolkit().display, 0);
}

bool serve_display() {
  the_toolkit_host().end_if_interrupted();
  const Toolkit& kit = toolkit();
  if (!kit.context) return false;
  const XtInputMask pending = XtAppPending(kit.context);
  if (const XtInputMask others = pending & ~XtIMXEvent) {
    XtAppProcessEvent(kit.context, others);
  } else if (pending) {
    // XtAppNextEvent would first run a timer that has become due, and block when that one has
    // taken the event.
    XEvent event;
    XNextEvent(kit.display, &event);
    pass_on(event);
  }
  return pending != 0;
}

}  // namespace qt7
