// The commands that exchange drawings with other systems: DXF/, VDA/ and IGES/.
#pragma once
#include "qt7/cad/translate/drawing_plot.h"

namespace qt7 {

// The plot must outlive the commands.
void register_translate_commands(DrawingPlot& plot);

}  // namespace qt7
