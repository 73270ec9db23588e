// The line of program text that a learned command becomes.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

// With its line end. Without a line kErrTooLong, or kErrTextForNumber for a variable whose value
// would become several arguments: both would make it another command.
[[nodiscard]] int pcd_llf(const pcd& p, std::string& line);
std::string pcd_manual(int hits);  // the line of points taken by hand
std::string pcd_title(const pcd& p);

// The text with the values of the macro variables in it.
std::string bind_exp(std::string_view text);
// 0, or kErrTextForNumber for a value that a line wouldn't take as one argument.
[[nodiscard]] int check_one_argument(std::string_view value);
// A number cut to that many characters, as far as only decimals go. Other texts as they are.
std::string_view with_fewer_decimals(std::string_view text, std::size_t longest);
// In double quotes, unless it names a text value.
std::string bind_qstr(std::string_view text);
// Binds every argument in its place; errors as for the line.
[[nodiscard]] int bind_args(pcd& p);

}  // namespace qt7
