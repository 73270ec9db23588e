#include "qt7/gui/toolkit/motif/callbacks.h"

#include <X11/keysym.h>
#include <Xm/Xm.h>

#include <utility>

namespace qt7 {
namespace {

template <typename Action>
Action* kept_with(Widget widget, Action action) {
  auto* kept = new Action(std::move(action));
  XtAddCallback(
      widget, XmNdestroyCallback,
      [](Widget, XtPointer data, XtPointer) { delete static_cast<Action*>(data); }, kept);
  return kept;
}

void on_event(Widget widget, EventMask events, std::function<void()> action) {
  using Action = decltype(action);
  const auto call = [](Widget, XtPointer data, XEvent*, Boolean*) {
    (*static_cast<Action*>(data))();
  };
  XtAddEventHandler(widget, events, False, call, kept_with(widget, std::move(action)));
}

}  // namespace

void on_callback(Widget widget, const char* list, std::function<void(void*)> action) {
  using Action = decltype(action);
  // A copy runs, because the action may destroy its widget.
  const auto call = [](Widget, XtPointer data, XtPointer reason) {
    const Action copy = *static_cast<Action*>(data);
    copy(reason);
  };
  XtAddCallback(widget, list, call, kept_with(widget, std::move(action)));
}

void on_return_key(Widget widget, std::function<void()> action) {
  using Action = decltype(action);
  const auto call = [](Widget, XtPointer data, XEvent* event, Boolean*) {
    const KeySym key = XLookupKeysym(&event->xkey, 0);
    if (key == XK_Return || key == XK_KP_Enter) (*static_cast<Action*>(data))();
  };
  XtAddEventHandler(widget, KeyPressMask, False, call, kept_with(widget, std::move(action)));
}

void on_pointer_entry(Widget widget, std::function<void()> action) {
  on_event(widget, EnterWindowMask, std::move(action));
}

void on_pointer_exit(Widget widget, std::function<void()> action) {
  on_event(widget, LeaveWindowMask, std::move(action));
}

}  // namespace qt7
