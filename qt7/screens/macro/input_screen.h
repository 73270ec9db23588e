// The popup in which a macro asks for values. A part header is filled in there too.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

void MI_init();

// Show the entries of MI. OK resumes the macro and ESC ends it; until then it waits (1).
int inputscreen_manage();
int inputscreen_link();  // the same block with new values
void MI_down();

// Waits for the operator to fill in the template. 0 with its text, or an error.
int HeaderScreenReply(std::string_view path, std::string& text);

}  // namespace qt7
