// What the learn-mode measure screen and learned commands share.
#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct pcd;

struct MeasureScreen {
  int16_t taken = 0, required = 0;  // hits
  std::string title;
  FixedText<15> name;
  bool up_for_feature = false;
  std::function<void()> refresh_geometry = [] {}, refresh_acquisition = [] {};
  std::function<int()> show_geometry_points = [] { return 0; };
  std::function<int()> show_acquisition_points = [] { return 0; };
};
extern MeasureScreen EE;
extern pcd* D1;                  // the command that the screen edits; may be null
extern std::function<int()> IP;  // shows the points of the pending command; may be empty

}  // namespace qt7
