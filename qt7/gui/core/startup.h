// From the start of the measuring program to its main loop, and its one way out.
#pragma once
#include <string_view>

namespace qt7 {

// What each build's main calls, with the modules of the folders above already connected.
int run_measuring_program(int argc, char** argv);

// Fills the calls that lower folders make to windows, and the rows of the module table that belong
// to this folder.
void connect_gui();

[[noreturn]] void main_exit(int code);  // below 0: after a failure
[[noreturn]] void main_fatal(int code);
// Shows the text with the error's text and ends the program, as for a widget that is missing.
[[noreturn]] void main_error(std::string_view text, int code);

}  // namespace qt7
