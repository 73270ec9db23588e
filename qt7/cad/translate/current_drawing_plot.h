// Drawings are shown and picked in the plot that part programs draw into.
#pragma once
#include "qt7/cad/translate/drawing_plot.h"

namespace qt7 {

DrawingPlot& current_drawing_plot();

}  // namespace qt7
