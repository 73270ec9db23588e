// The command and option that the operator may have meant with a misspelt line.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace qt7 {

// The first of the sorted names that shares the longest beginning with the word.
std::size_t Lfind(std::string_view word, std::span<const std::string> names);
// Leaves both as they are when the line has nothing but a label and one word.
void proximate_cmds_opts(std::string_view line, int& command, int32_t& option);

}  // namespace qt7
