// The question for a guarded function's password. foundation/settings/access_table.h has the
// functions.
#pragma once
#include <string_view>

namespace qt7 {

// Reads the table anew; functions that were freed by a password ask again. The popup stands on the
// toolkit's main window. Without this call its title is "qt7".
void PasswordInit(std::string_view title, int language);

// Whether the function may run. Whatever ends the wait from outside refuses.
[[nodiscard]] bool Password(int function);

}  // namespace qt7
