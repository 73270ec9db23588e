// The operator picks features of a converted plot. Their names become NAME[1], NAME[2], ... in the
// order of picking, and their number NAME[0].
#pragma once
#include "qt7/cad/translate/drawing_plot.h"
#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int pick_plot_features(Co& co, DrawingPlot& window);

}  // namespace qt7
