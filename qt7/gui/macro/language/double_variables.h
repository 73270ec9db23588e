// The numbers with which macros calculate, written ~NAME. All frames share them, and they last
// until the next macro file is opened.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// "~NAME = expression". 0, kErrSyntax or the expression's error.
[[nodiscard]] int DoDoubleAssignment(std::string_view text);
std::string ExpandTilde(std::string_view text);  // with the values of those that exist
void StartMacro();                               // forgets all

}  // namespace qt7
