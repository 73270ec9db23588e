// How a plot lies on the paper: its window is fitted into the printable area and keeps its
// proportions. Sizes are dots, across and down as the plot's reader sees them.
#pragma once
#include "printplot/source/printer.h"
#include "qt7/plot/language/painter.h"

namespace qt7::driver {

struct PageLayout {
  plot::Point printable;
  double GSF = 0;             // by which the plot is enlarged
  int Width = 0, Height = 0;  // its last column and row
  plot::Painter painter;      // ready to start, but for a canvas; its rows count from the top
};

PageLayout fit_to_page(const Printer& printer, bool turned, const plot::Window& window);

// Dots across the printable part of the paper, as the printer sees it.
int dots_of_line(const Printer& printer);

}  // namespace qt7::driver
