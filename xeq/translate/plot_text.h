// The text of a plot that shows a drawing along the axis in which it is thinnest.
#pragma once
#include <string>

#include "qt7/plot/language/commands.h"
#include "xeq/translate/translator.h"

namespace qt7 {

// Of a drawing, in its unit. The origin is always inside.
struct Extents {
  Vec3 low, high;

  void widen(const Vec3& point);
};

class PlotText {
 public:
  // Begins with the window, and the scale and offsets that put the drawing into it.
  PlotText(const TranslatorOptions& options, const Extents& extents);

  int view() const { return view_; }  // the axis that is looked along
  double scale() const { return scale_; }
  double inches(double length) const;  // in the plot's unit
  // A point or size of the drawing in the plot's unit; the first two coordinates are drawn.
  Vec3 plotted(const Vec3& drawn) const;

  void add(const plot::Command& command);
  // These take points of the drawing.
  void move_to(const Vec3& drawn);
  void line_to(const Vec3& drawn);
  void dot(const Vec3& drawn, double plot_radius);
  void text(const Vec3& drawn, const std::string& text);

  // Hands the text over. kErrWithOwnText for a plot without size, or one whose numbers the language
  // can't hold.
  [[nodiscard]] int finish(const std::string& drawing_path, std::string& text) &&;

 private:
  const TranslatorOptions& options_;
  int view_ = plot::kViewXY;
  double scale_ = 1;
  bool has_font_ = false;
  bool fits_ = true;
  std::string text_;
};

}  // namespace qt7
