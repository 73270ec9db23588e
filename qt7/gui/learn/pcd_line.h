// The line of program text that a learned command becomes.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

// 0, or kErrTooLong without a line: a cut one would be another command.
[[nodiscard]] int pcd_llf(const pcd& p, std::string& line);
std::string pcd_manual(int hits);  // the line of points taken by hand
std::string pcd_title(const pcd& p);

// The text with the values of the macro variables in it.
std::string bind_exp(std::string_view text);
// In double quotes, unless it names a text value.
std::string bind_qstr(std::string_view text);
// Binds every argument in its place; kErrTooLong when a value doesn't fit there.
[[nodiscard]] int bind_args(pcd& p);

}  // namespace qt7
