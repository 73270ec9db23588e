// The roles of every test program: the link and what is below it are real, all else is a stand-in.
// The accessors are weak, so that a test program of a higher folder wires what it has.

#include "qt7/foundation/wiring.h"
#include "qt7/foundation/program.h"
#include "qt7/geometry/peers.h"
#include "qt7/gui/frame/companions.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/language/picking.h"
#include "qt7/interpreter/roles/contour_analysis.h"
#include "qt7/interpreter/roles/learning.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/roles/stepping.h"
#include "qt7/link/frame.h"
#include "qt7/link/link_roles.h"
#include "qt7/measure/align321/display.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/scan_screens.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/cad_model.h"
#include "qt7/store/roles/measure_display.h"
#include "qt7/store/roles/program_view.h"
#include "qt7/store/roles/sheet_metal.h"
#include "qt7/store/roles/stored_programs.h"
#include "tests/support/fake_roles.h"
#include "tests/support/forwarding_controller.h"
#include "tests/support/stand_ins.h"

namespace qt7 {

namespace {

class FakeController : public ForwardingController {
  int FpxValTalk(ControllerCode code) override {
    return fakes().fpxvaltalk ? fakes().fpxvaltalk(code) : inner->FpxValTalk(code);
  }
  int CheckPoints(int hits, int seconds) override {
    if (fakes().CheckPoints) return fakes().CheckPoints(hits, seconds);
    return fakes().fpxvaltalk ? 0 : inner->CheckPoints(hits, seconds);
  }
  int CanDoDCC(char ability) override {
    return fakes().CanDoDCC ? fakes().CanDoDCC(ability) : inner->CanDoDCC(ability);
  }
  bool FlyCapable() override {
    return fakes().FlyCapable ? fakes().FlyCapable() : inner->FlyCapable();
  }
  double GETservovalue(int index) override {
    return fakes().GETservovalue ? fakes().GETservovalue(index) : inner->GETservovalue(index);
  }
};

}  // namespace

Fakes& fakes() { return only<Fakes>(); }

[[gnu::weak]] MachineController& controller() {
  return fakes().controller ? *fakes().controller : only<FakeController>();
}
[[gnu::weak]] Program& the_program() { return only<test::FakeProgram<ConsoleProgram>>(); }
[[gnu::weak]] Operator& the_operator() { return only<test::FakeOperator<AgreeingTester>>(); }
[[gnu::weak]] Station& the_station() { return only<test::FakeStation<LoneStation>>(); }
[[gnu::weak]] WaitServer& the_wait_server() { return only<InstanceEvents>(); }
[[gnu::weak]] ProgramStore& the_program_store() { return only<StoredPrograms>(); }
[[gnu::weak]] TipMachine& the_tip_machine() {
  return only<test::FakeTipMachine<ControlledMachine>>();
}
[[gnu::weak]] MoveConsent& the_move_consent() { return only<test::FakeMoveConsent<FreeMoves>>(); }
[[gnu::weak]] Language& the_language() { return only<test::FakeLanguage<NoLanguage>>(); }
[[gnu::weak]] ScanRecorder& the_scan_recorder() {
  return only<test::FakeScanRecorder<NoScanRecorder>>();
}
[[gnu::weak]] Measuring& the_measuring() { return only<test::FakeMeasuring<NoMeasuring>>(); }
[[gnu::weak]] Output& the_output() { return only<test::FakeOutput<NoOutput>>(); }
[[gnu::weak]] RunningProgram& the_running_program() {
  return only<test::FakeRunningProgram<NoRunningProgram>>();
}
[[gnu::weak]] RunDisplay& the_run_display() { return only<test::FakeRunDisplay<NoRunDisplay>>(); }
[[gnu::weak]] AlignmentDisplay& the_alignment_display() { return only<NoAlignmentDisplay>(); }
[[gnu::weak]] Frame& the_frame() { return only<test::FakeFrame<NoFrame>>(); }
[[gnu::weak]] Learning& the_learning() { return only<test::FakeLearning<NoLearning>>(); }
[[gnu::weak]] MeasureDisplay& the_measure_display() {
  return only<test::FakeMeasureDisplay<NoMeasureDisplay>>();
}
[[gnu::weak]] ProgramView& the_program_view() {
  return only<test::FakeProgramView<NoProgramView>>();
}
[[gnu::weak]] ArgumentDefaults& the_argument_defaults() { return only<NoArgumentDefaults>(); }
[[gnu::weak]] Macros& the_macros() { return only<test::FakeMacros<NoMacros>>(); }
[[gnu::weak]] LearnScreens& the_learn_screens() {
  return only<test::FakeLearnScreens<NoLearnScreens>>();
}
[[gnu::weak]] PlotPicking& the_plot_picking() { return only<NoPlotPicking>(); }
[[gnu::weak]] CadCalculations& the_cad_calculations() { return only<NoCadCalculations>(); }
[[gnu::weak]] Corrections& the_corrections() { return only<NoCorrections>(); }
[[gnu::weak]] Stepping& the_stepping() { return only<test::FakeStepping<NoStepping>>(); }
[[gnu::weak]] Companions& the_companions() { return only<NoCompanions>(); }
[[gnu::weak]] ScanScreens& the_scan_screens() { return only<NoScanScreens>(); }
[[gnu::weak]] SheetMetal& the_sheet_metal() { return only<test::FakeSheetMetal<NoSheetMetal>>(); }
[[gnu::weak]] PlotView& the_plot_view() { return only<NoPlotView>(); }
[[gnu::weak]] CadModel& the_cad_model() { return only<test::FakeCadModel<NoCadModel>>(); }
[[gnu::weak]] ContourAnalysis& the_contour_analysis() { return only<NoContourAnalysis>(); }
[[gnu::weak]] Statistics& the_statistics() { return only<test::FakeStatistics<NoStatistics>>(); }
[[gnu::weak]] Peers& the_peers() { return only<NoPeers>(); }

}  // namespace qt7
