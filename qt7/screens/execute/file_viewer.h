// A text file in the viewer, while the part program waits.
#pragma once
#include <string_view>

namespace qt7 {

// 0 after OK, 1 after Escape, -1 for a file that is empty or can't be read.
int DisplayFile(std::string_view path, std::string_view title);

}  // namespace qt7
