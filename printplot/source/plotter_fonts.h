// A pen plotter's letters for each plot font, from the file that the code FONTS names.
#pragma once
#include <string>
#include <vector>

#include "printplot/source/plotter_log.h"

namespace qt7::driver {

struct PlotterFont {
  int character_set = 0, spacing = 0;
  double pitch = 0, height = 0;
  double character_width_cm = 0, character_height_cm = 0;
  int posture = 0, stroke_weight = 0, typeface = 0;
  double slant = 0;
};

struct PlotterFonts {
  int FontMask;                      // which parts of an entry the plotter is told
  std::vector<PlotterFont> entries;  // at least eight

  // The instructions that select an entry in a plot that is enlarged by GSF.
  std::string selection(int entry, int hpgl_version, double GSF, PlotterLog& log) const;
};

PlotterFonts ReadPlotterFonts(const char* caller, PlotterLog& log);

}  // namespace qt7::driver
