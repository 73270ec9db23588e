// Functions as callbacks of widgets, kept as long as the widget lives.
#pragma once
#include <functional>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// list: the name of one of the widget's callback lists. The action gets the toolkit's reason.
void on_callback(Widget, const char* list, std::function<void(void* reason)> action);
void on_return_key(Widget, std::function<void()> action);  // for widgets without a callback for it
void on_pointer_entry(Widget, std::function<void()> action);
void on_pointer_exit(Widget, std::function<void()> action);

}  // namespace qt7
