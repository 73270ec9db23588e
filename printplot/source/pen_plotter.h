// A plot on a pen plotter: each command of the plot file becomes HP-GL or HP-GL/2 as it is read.
#pragma once
#include <optional>
#include <string_view>

#include "printplot/source/plotter_fonts.h"
#include "printplot/source/printer.h"

namespace qt7::driver {

// fonts: read here if there are none yet, and kept for the next plot.
[[nodiscard]] bool plot_with_pens(Printer& printer, std::optional<PlotterFonts>& fonts,
                                  std::string_view path, bool turned);

}  // namespace qt7::driver
