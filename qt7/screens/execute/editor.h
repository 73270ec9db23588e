// The program's text in a text editor of the system.
#pragma once
#include <string_view>

namespace qt7 {

// Comes back when the editor is closed. An editor that is missing, fails or leaves no text is
// shown, and the text stays as it was. 0, or an error: the run was ended, or the text is lost.
int EditScreen(std::string_view path, std::string_view line, const char* caller);

}  // namespace qt7
