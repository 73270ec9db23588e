// Carries out commands of the plot language on a canvas.
//
// The painter does what a line says and no more: any fill but 0 fills, WINDOW only sets the unit,
// and set-ups and WARP are its owner's business. Where a device has rules of its own, its owner
// changes a command before handing it over.
#pragma once
#include <optional>

#include "qt7/plot/language/canvas.h"

namespace qt7::plot {

struct Painter {
  Canvas* canvas = nullptr;  // without one the state below still follows the commands
  Transform transform;
  Pen pen;
  Point position;
  Clip clip = {0, 0, 0, 0};
  std::optional<DotBox> clip_dots;  // as the canvas was told
  Point range_size;                 // what SCALERANGE spreads its ranges over

  void paint(const Command& command);
};

}  // namespace qt7::plot
