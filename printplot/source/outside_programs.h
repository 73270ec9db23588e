// Programs of the installation that a driver calls: the filter for Japanese text, and the script
// that chooses a plotter's pens.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "printplot/source/printer.h"

namespace qt7::driver {

// Runs the shell with these arguments. False unless it ends with 0 within the printer's time-out.
[[nodiscard]] bool run_shell(const Printer& printer, std::vector<std::string> arguments);

// Puts a text through the command of the code FILTER, if the printer has Japanese fonts and that
// code. False when the filter failed.
[[nodiscard]] bool JCLine(const Printer& printer, std::string& line);
[[nodiscard]] bool JCFile(const Printer& printer, std::string_view path, std::string& content);

}  // namespace qt7::driver
