// What plots need of the CAD model that their window may show.
#pragma once
#include <string_view>

#include "qt7/plot/language/entity_axes.h"

namespace qt7::plot {

struct FeatureClick {
  std::string_view result_name;  // under which the features are stored
  std::string_view highlight_colour, selection_colour;
  int pick_type;  // the kinds that may be picked
  bool many;
};

class ShownModel {
 public:
  virtual ~ShownModel() = default;
  virtual void CadSetCounterPlane() = 0;  // before a pick
  virtual Triple MapFromView(const Triple& in_view) = 0;
  [[nodiscard]] virtual int GetFeatureClick(const FeatureClick& click) = 0;
  virtual void InitCadData() = 0;  // the window has closed
};

ShownModel& the_shown_model();  // defined in each program's wiring.cpp

}  // namespace qt7::plot
