// What screens, macros and the CAD model do with the plot window: move it out of the way, show
// prompts in its bar, and have the operator pick. Without a window or a bar the first two do
// nothing.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/macro/language/picking.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/plot/commands/shown_model.h"

namespace qt7::plot {

class WindowPlotView : public PlotView {
 public:
  int CloseDraw(bool at_once) override;
  void MoveDraw() override;
  void MoveDrawBack() override;
  void plotMENUmanage() override;
  void plotMENUunmanage() override;
  void UpdatePWPrompt(bool bell, std::string_view text) override;
  void UpdatePWPromptPts(int taken, int required) override;
  void UpdatePWWait(bool busy) override;

 private:
  std::string last_given_;  // of the prompts
};

// As the shown model answers; kErrNoPlotMenu for a window without a menu's bar.
[[nodiscard]] int pick_features(const FeatureClick& click, std::string_view prompt);

class WindowPicking : public PlotPicking {
 public:
  // 0, kErrAborted for the stop button, kErrNotOpen without a window.
  int plotMENUgetclick(std::string_view prompt, double point[3]) override;
  int plotMENUgetfeatclick(std::string_view result_name, std::string_view prompt,
                           std::string_view highlight_colour, int pick_type) override;
  int plotMENUgetfeatclickmany(std::string_view result_name, std::string_view prompt,
                               std::string_view highlight_colour, std::string_view selection_colour,
                               int pick_type) override;
};

}  // namespace qt7::plot
