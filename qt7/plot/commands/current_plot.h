// The one plot that part programs, the CAD view and contour results draw into.
#pragma once
#include <string>
#include <string_view>

#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/plot/engine/picking.h"

namespace qt7::plot {

Engine& current_plot();

// Closes it, and with a window also the view of the CAD model. Results as for Engine::close.
int CloseDraw(bool at_once);

// For programs without a screen: there are plots, but only for printers.
class PaperPlotView : public NoPlotView {
 public:
  int CloseDraw(bool at_once) override { return plot::CloseDraw(at_once); }
};

// Prepares the model that the window shows for a pick, and gives the way to its coordinates.
ViewMapping start_pick();

// Hands the result of a replay on; a syntax error then names file and line.
int name_bad_line(int result, std::string_view path);

// Hands a plot file to the printer of a device and waits until it is queued. kErrWrite for one that
// has lost lines.
[[nodiscard]] int print_plot(const char* caller, std::string_view path, int device,
                             bool is_temporary = false);

// What the last commands said, for PLOT.COLOR and the like.
struct PlotWords {
  std::string PLOTunits, PLOTfile, PLOTcolor, PLOTltype, PLOTcursor, PLOTcurtype;
  std::string PLOTviewcolor, PLOTviewbcolor;
  double PLOTwidth = 0, PLOTheight = 0;
};
PlotWords& plot_words();
void UpdateRsvPLOT();

}  // namespace qt7::plot
