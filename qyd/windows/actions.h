// What the operator asks for runs from the main loop, one action at a time: a press during an
// action is dropped, and an action may wait, ask, and close the window that it came from.
#pragma once
#include <functional>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7::qyd {

using Action = std::function<void()>;

void request(Action action);
void on_action(Widget button, Action action);
bool is_busy();  // an action runs or is about to
bool run_requested_action();

// Every wait ends, every question counts as cancelled, and the main loop is left. A signal handler
// may ask for it.
void request_end();
bool end_requested();

}  // namespace qt7::qyd
