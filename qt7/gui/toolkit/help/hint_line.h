// The two hints at the bottom of the main window: command words and a sentence. Pushed hints cover
// the resting one.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void create_arm(Widget words, Widget text);
void set_arm(std::string_view words, std::string_view hint);  // the resting hint
void push_arm(std::string_view words, std::string_view hint);
void pop_arm();
void show_arm(int index);
void load_indicator();  // one step of progress

}  // namespace qt7
