// What a plot is drawn on: a window, a printer's page. Everything arrives in dots, and may lie far
// outside.
#pragma once
#include <string>

#include "qt7/plot/language/transform.h"

namespace qt7::plot {

class Canvas {
 public:
  virtual ~Canvas() = default;

  virtual void line(const Pen& pen, Dot from, Dot to) = 0;
  // Part of the ellipse in the box; filled, it is a slice of a pie.
  virtual void arc(const Pen& pen, const DotBox& box, double start_deg, double extent_deg,
                   bool filled) = 0;
  virtual void rectangle(const Pen& pen, const DotBox& box, bool filled) = 0;
  virtual void text(const Pen& pen, Dot base_line_start, const std::string& text) = 0;
  // The corner is the lower left one when the picture stands on it, else the upper left one.
  virtual void bitmap(const Bitmap& bitmap, Dot corner, bool stands_on_corner) = 0;
  // Later drawing shows inside the box only.
  virtual void clip(const DotBox& box) = 0;
};

}  // namespace qt7::plot
