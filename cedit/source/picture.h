// Where the points of a contour lie in the drawing area, and the strokes that show them.
#pragma once
#include <optional>
#include <span>
#include <vector>

#include "cedit/source/contour.h"
#include "qt7/plot/language/transform.h"

namespace qt7::cedit {

using plot::Dot;
using plot::DotBox;

struct DataWindow {
  double lowest_x, highest_x, lowest_y, highest_y;
};

struct View {
  int major_axis = 0, minor_axis = 1;
  int width = 750, height = 219;
  double scale = 1;  // of the screen: margins and markers grow with it
  std::optional<DataWindow> zoom = {};
};

// The rows of the table.
struct Rows {
  int first_point = 0, points_showing = 0;
};

struct Stroke {
  short x1, y1, x2, y2;
  bool operator==(const Stroke&) const = default;
};

// In the order in which they are drawn.
enum Ink { kAxesInk, kContourInk, kRowsInk, kFirstRowInk, kInks };

class Picture {
 public:
  Picture(const Contour& contour, const View& view);

  Dot place_of(const Point& point) const;
  DataWindow window_of(const DotBox& band) const;
  // The last point in the band, else the last one near the press.
  std::optional<int> find_selection(const DotBox& band, Dot press) const;
  // Cut to the area. What would only be drawn over itself is left out.
  std::array<std::vector<Stroke>, kInks> strokes(Rows rows) const;

 private:
  double pixels(int layout_pixels) const;
  std::optional<int> last_point_in(const DotBox& box) const;
  std::vector<Stroke> draw_axes() const;

  const Contour& contour_;
  View view_;
  DataWindow window_;
  double correction_;  // pixels for each unit
  Dot origin_;         // of the window's lowest corner
};

}  // namespace qt7::cedit
