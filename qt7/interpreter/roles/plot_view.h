// The plot window, as programs and other screens meet it.
#pragma once
#include <string_view>

namespace qt7 {

class PlotView {
 public:
  virtual ~PlotView() = default;

  // 0, what ended its wait for OK, or kErrWrite when the plot file has lost lines.
  virtual int CloseDraw(bool at_once) = 0;
  // Out of sight and back, with its menu.
  virtual void MoveDraw() = 0;
  virtual void MoveDrawBack() = 0;
  virtual void plotMENUmanage() = 0;
  virtual void plotMENUunmanage() = 0;
  // Its prompt line.
  virtual void UpdatePWPrompt(bool bell, std::string_view text) = 0;
  virtual void UpdatePWPromptPts(int taken, int required) = 0;
  virtual void UpdatePWWait(bool busy) = 0;
};
PlotView& the_plot_view();  // defined in each program's wiring.cpp

// No plot window is ever open.
class NoPlotView : public PlotView {
 public:
  int CloseDraw(bool) override { return 0; }
  void MoveDraw() override {}
  void MoveDrawBack() override {}
  void plotMENUmanage() override {}
  void plotMENUunmanage() override {}
  void UpdatePWPrompt(bool, std::string_view) override {}
  void UpdatePWPromptPts(int, int) override {}
  void UpdatePWWait(bool) override {}
};

}  // namespace qt7
