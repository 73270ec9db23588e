// The lines and arcs of a converted plot, from the list that the translator writes beside it.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/plot/language/transform.h"

namespace qt7 {

struct PlotFeature {
  std::string name;
  int code = 0;  // of the option that would measure it
  int colour = 0, dashes = 0;
  plot::Point first, second;  // a line's ends; the first is an arc's centre
  double width = 0, height = 0, diameter = 0;
  double start_deg = 0;
  std::optional<double> end_deg;          // none: a full circle
  std::optional<plot::EntityArc> tilted;  // how an arc that lies askew is drawn

  // None when the cursor isn't at the feature. Anywhere inside an arc is near enough.
  std::optional<double> distance_from(plot::Point cursor, double reach) const;
  std::vector<plot::Command> shape() const;
};

// The first 15. 0, kErrOpen, or kErrWithOwnText for a damaged list.
[[nodiscard]] int ReadFeatPlotInfo(std::string_view path, std::vector<PlotFeature>& features);

}  // namespace qt7
