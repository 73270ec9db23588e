// A command record as the line of program text that it came from.
#pragma once
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

inline constexpr std::size_t kLongestWrittenLine = 198;  // without its line end

// Both give the line without line end, and tell whether a text block follows it. The first pads the
// label to a column, as program texts have it. A line that would get too long by blanks is written
// without any of its own.
bool BuildFullCmd(const Co& co, std::string& line);
bool BuildFullCmdNoPad(const Co& co, std::string& line);

// As BuildFullCmd, for callers that must know when a text of the command can't be read.
[[nodiscard]] int program_line(const Co& co, std::string& line, bool& block_follows);

}  // namespace qt7
