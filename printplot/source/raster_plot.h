// A plot on a dot-matrix or PCL printer. It is drawn into a pixmap of the X display, read back, and
// sent only when all of it could be drawn.
#pragma once
#include <string_view>

#include "printplot/source/printer.h"

namespace qt7::driver {

[[nodiscard]] bool plot_in_dots(Printer& printer, std::string_view path, bool turned);

}  // namespace qt7::driver
