// The measuring program, but for its other processes.

#include "qt7/foundation/wiring.h"
#include "qt7/gui/frame/frame_roles.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/learn/learning_role.h"
#include "qt7/screens/display/display_roles.h"
#include "qt7/screens/execute/execute_roles.h"
#include "qt7/screens/macro/macro_roles.h"
#include "qt7/screens/run/scan_screens.h"
#include "tests/support/fake_roles.h"
#include "tests/support/stand_ins.h"

namespace qt7 {

std::function<int(std::string_view)> fake_xscan_entry;

Program& the_program() { return only<test::FakeProgram<MeasuringProgram>>(); }
ToolkitHost& the_toolkit_host() { return only<MeasuringHost>(); }
Frame& the_frame() { return only<test::FakeFrame<MainFrame>>(); }
Operator& the_operator() { return only<test::FakeOperator<OperatorAtWindow>>(); }
Learning& the_learning() { return only<test::FakeLearning<CommandBufferLearning>>(); }
MacroScreens& the_macro_screens() { return only<MacroWindows>(); }
Screens& the_screens() { return only<ModeScreens>(); }
RunWindow& run_window() { return only<ExecuteRunWindow>(); }
DisplayScreens& display_screens() { return only<ExecuteScreens>(); }
RunDisplay& the_run_display() { return only<test::FakeRunDisplay<ScreenDisplay>>(); }
MeasureDisplay& the_measure_display() {
  return only<test::FakeMeasureDisplay<ScreenMeasureDisplay>>();
}
MoveConsent& the_move_consent() { return only<test::FakeMoveConsent<AskedMoves>>(); }
ArgumentDefaults& the_argument_defaults() { return only<RememberedDefaults>(); }
ProgramView& the_program_view() { return only<test::FakeProgramView<BlockListView>>(); }

namespace {

class AnalogScans : public NoScanScreens {
  int xscan_entry(std::string_view title) override {
    return fake_xscan_entry ? fake_xscan_entry(title) : NoScanScreens::xscan_entry(title);
  }
};

}  // namespace

ScanScreens& the_scan_screens() { return only<AnalogScans>(); }

}  // namespace qt7
