// A plot file is drawn on a sheet: the image of a page, or the paper in a pen plotter.
#pragma once
#include <string_view>

#include "printplot/source/page_layout.h"

namespace qt7::driver {

class Sheet {
 public:
  virtual ~Sheet() = default;

  // At the first WINDOW; nothing is drawn before it.
  [[nodiscard]] virtual bool InitPlot(const PageLayout& layout) = 0;
  // A fill arrives only where the plot allows printers to fill.
  [[nodiscard]] virtual bool draw(const plot::Command& command) = 0;
};

// False, and the log says why, when the file or one of its lines can't be drawn.
[[nodiscard]] bool DrawPlot(Printer& printer, std::string_view path, bool turned, Sheet& sheet);

}  // namespace qt7::driver
