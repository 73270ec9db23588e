// From the start of the measuring program to its main loop, and its one way out.
#pragma once
#include <functional>
#include <span>
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// Fills the calls that lower folders make to windows, and this folder's rows of the module table.
void register_frame_hooks();
// In the order in which the program opens them.
std::span<const char* const> interface_file_names();
// What the interface files call by this name; xCmds, KeyCmds, ResCmds, BlockCmds, STEP_act and
// STEP_create belong to screens. Before the program starts.
void set_interface_callback(std::string_view name, WidgetCallback routine);
// A screen that is built at the start, once main window and popups stand.
void add_screen(const char* name, std::function<void()> create);

// What each build's main calls, when all modules are connected.
[[noreturn]] void run_measuring_program(int argc, char** argv);

[[noreturn]] void main_exit(int code);  // below 0: after a failure
bool program_ends();                    // main_exit is at work
[[noreturn]] void main_fatal(int code);
// Shows the text with the error's text and ends the program, as for a widget that is missing.
[[noreturn]] void main_error(std::string_view text, int code);
void end_if_interrupted();  // by a signal

}  // namespace qt7
