// The program's text in a text editor of the system.
#pragma once
#include <string_view>

namespace qt7 {

// Comes back when the editor is closed. 0, or an error when it can't be started.
int EditScreen(std::string_view path, std::string_view line, const char* caller);

}  // namespace qt7
