// The two hints at the bottom of the main window: command words and a sentence. Pushed hints cover
// the resting one.
#pragma once
#include <string_view>

namespace qt7 {

void create_arm();
void set_arm(std::string_view words, std::string_view hint);  // the resting hint
void push_arm(std::string_view words, std::string_view hint);
void pop_arm();
void show_arm(int index);
void arm_llf_hint(int command, int option, std::string_view hint);
void load_indicator();  // one step of progress

}  // namespace qt7
