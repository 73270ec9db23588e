// Where the plot window stands: at its own place, or parked in the screen's top right corner while
// the main window needs the room. Each step is told where the window is and says where it goes.
#pragma once
#include <optional>

#include "qt7/plot/language/transform.h"

namespace qt7::plot {

class WindowPlace {
 public:
  // `opened`: the whole window as it was asked for. `factor` makes the display's pixels of those of
  // an 800 x 600 screen.
  WindowPlace(const DotBox& opened, Point display, double factor)
      : opened_(opened), display_(display), factor_(factor) {}

  void resize(Point size) { opened_.width = size.x, opened_.height = size.y; }

  Dot MoveDraw(Dot now);  // parks it, and remembers where it stood
  Dot MoveDrawBack(Dot now) const;
  Dot MoveDrawToggle(Dot now);  // between the top left corner and the parking place
  Dot MovePlotWindow(Dot wanted);
  Dot park_for_good();
  Dot whole_on_screen(Dot now);  // for a wait: its buttons must be within reach

 private:
  Dot parking_place() const;
  bool is_home(Dot place) const;
  bool fits_at(Dot place) const;
  void remember(Dot now);

  DotBox opened_;
  Point display_;
  double factor_;
  std::optional<Dot> own_;
};

}  // namespace qt7::plot
