// A text for a plot, made of a format and the values that a command has behind it.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7::plot {

// Keeps at most `longest` characters. 0, a value's own error, or kErrArgumentsNeeded for a
// conversion that isn't offered; the result is then as it was.
[[nodiscard]] int DoPlotPrintf(std::string_view format, Co& co, std::size_t longest,
                               std::string& result);

}  // namespace qt7::plot
