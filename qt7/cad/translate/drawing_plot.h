// What the commands of drawings need of the plot window.
#pragma once
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/plot/language/transform.h"

namespace qt7 {

class DrawingPlot {
 public:
  virtual ~DrawingPlot() = default;

  [[nodiscard]] virtual int PlotFileAdd(std::string_view path, bool only_if_open,
                                        plot::Point offset) = 0;
  // Until the operator ends the pick, tells each move and click to `feature_at`, and shows the name
  // that it answers.
  using FeatureAt = std::function<std::string(plot::Point cursor, bool clicked)>;
  [[nodiscard]] virtual int GetButtonList(plot::Point read_out, int decimals,
                                          std::string_view title, const FeatureAt& feature_at) = 0;
  // Into the window, not the plot file. The pen is put back afterwards.
  virtual void HighLight(std::span<const plot::Command> shape, int colour, int dashes) = 0;
};

}  // namespace qt7
