// The work screen of a running part program: function buttons, the text that the program writes,
// and below it one sub-screen at a time.
#pragma once
#include "qt7/gui/toolkit/motif/form.h"

namespace qt7 {

// Lets the main window open this one, and the interpreter and the run loop reach it. Called once,
// before the program starts.
void register_execute_hooks();

Widget execute_form();
// Fetches a sub-screen into the window, where x_up shows it.
Form x_screen(const char* name, std::span<const WidgetRow> parts);

void x_up(Widget form);
void x_down(const char* tag);
void x_show();
// The sub-screen has at least the height of its layout, and all that the text above it leaves.
void x_share_room();
Widget current_sub_screen();  // null: none

void xset_func(int mask, int states);  // FunctionButton bits

}  // namespace qt7
