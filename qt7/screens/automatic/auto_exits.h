// The ways from the automatic screen back to the record of AR, which features and moves share.
#pragma once
#include <span>

#include "qt7/gui/learn/learned_commands.h"
#include "qt7/store/records.h"

namespace qt7 {

// The fields are read and checked; arguments may be empty. 0 or an error.
[[nodiscard]] int parse_with_empty_arguments(OnScreen action = OnScreen::kNothing);
bool has_empty_arguments();
Co& parsed_command();  // as it was checked then
[[nodiscard]] int fill_empty_arguments(std::span<const double, 9> position);

// Back to the argument screen, with the error or without one. 1.
int autoerr_down(int error);
void autocmds_esc();
// A run gets its command back, complete, and executes it itself: with its own questions and its
// own recovery. 1.
int hand_back_to_run();

}  // namespace qt7
