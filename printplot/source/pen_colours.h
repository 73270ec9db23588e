// Which pen of a plotter draws which plot colour.
#pragma once
#include <map>
#include <string>
#include <string_view>

#include "printplot/source/plotter_log.h"
#include "printplot/source/printer.h"

namespace qt7::driver {

struct Pens {
  std::string definition;         // the instructions that tell an HP-GL/2 plotter of them
  int count = 8;                  // that take turns
  std::map<int, int> RasterPens;  // by colour, where the script PlotColors has chosen them

  int pen_of(int colour) const;
};

Pens choose_pens(const Printer& printer, std::string_view plot_file, PlotterLog& log);

}  // namespace qt7::driver
