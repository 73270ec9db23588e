#include "qt7/plot/commands/shown_model.h"
#include "tests/contour/contour_commands.h"
#include "tests/plot/paper_screen.h"

namespace qt7 {

namespace {

// A click stays as it is, and there is no feature to pick.
class NoShownModel : public plot::ShownModel {
  void CadSetCounterPlane() override {}
  plot::Triple MapFromView(const plot::Triple& in_view) override { return in_view; }
  int GetFeatureClick(const plot::FeatureClick&) override { return kErrNoFeature; }
  void InitCadData() override {}
};

}  // namespace

ContourAnalysis& the_contour_analysis() { return only<contour::ServedAnalysis>(); }
RunDisplay& the_run_display() { return only<test::EscapedDisplay>(); }
plot::PlotScreen& plot::the_plot_screen() { return only<test::PaperScreen>(); }
plot::ShownModel& plot::the_shown_model() { return only<NoShownModel>(); }

}  // namespace qt7
