// An image as the graphics of a dot-matrix or a PCL printer. The code file frames the lines.
#pragma once
#include "printplot/source/page_image.h"
#include "printplot/source/printer.h"

namespace qt7::driver {

// Feeds the page if that is wanted, and sends the image. False when a write failed, or when the
// printer has no code that starts graphics.
[[nodiscard]] bool PrintBits(Printer& printer, const PaperView& view);

}  // namespace qt7::driver
