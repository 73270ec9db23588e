#include "qt7/cad/translate/current_drawing_plot.h"

#include "qt7/plot/commands/current_plot.h"

namespace qt7 {
namespace {

class CurrentDrawingPlot final : public DrawingPlot {
 public:
  int PlotFileAdd(std::string_view path, bool only_if_open, plot::Point offset) override {
    return plot::name_bad_line(
        plot::current_plot().PlotFileAdd(path, false, only_if_open, true, offset), path);
  }

  int GetButtonList(plot::Point read_out, int decimals, std::string_view title,
                    const FeatureAt& feature_at) override {
    return plot::GetButtonList(plot::current_plot(), read_out, decimals, title, plot::start_pick(),
                               [&](const plot::Triple& position, bool clicked) {
                                 return feature_at({position[0], position[1]}, clicked);
                               });
  }

  void HighLight(std::span<const plot::Command> shape, int colour, int dashes) override {
    plot::current_plot().show(shape, colour, dashes);
  }
};

}  // namespace

DrawingPlot& current_drawing_plot() {
  static CurrentDrawingPlot plot;
  return plot;
}

}  // namespace qt7
