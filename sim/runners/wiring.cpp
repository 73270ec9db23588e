// What run_program is made of.

#include "qt7/foundation/wiring.h"
#include "qt7/cad/cad_roles.h"
#include "qt7/cad/contour/contour_commands.h"
#include "qt7/foundation/program.h"
#include "qt7/interpreter/roles/interpreter_roles.h"
#include "qt7/interpreter/roles/learning.h"
#include "qt7/link/frame.h"
#include "qt7/link/link_roles.h"
#include "qt7/link/machine_controller.h"
#include "qt7/measure/measuring_role.h"
#include "qt7/measure/sheet/sheet_commands.h"
#include "qt7/ownlink/own_controller.h"
#include "qt7/partners/merge.h"
#include "qt7/partners/statistics.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/plot/report/output_role.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measure_display.h"
#include "qt7/store/roles/program_view.h"
#include "qt7/store/roles/stored_programs.h"
#include "sim/runners/console.h"
#include "sim/runners/program_runner.h"

namespace qt7 {

MachineController& controller() { return own_protocol ? own_controller() : brand_controller(); }
Station& the_station() {
  if (run_place() == kAtMachine) return only<ServedStation>();
  return only<LoneStation>();
}

Program& the_program() { return only<ConsoleProgram>(); }
Operator& the_operator() { return only<ConsoleOperator>(); }
RunDisplay& the_run_display() { return only<ConsoleDisplay>(); }
AlignmentDisplay& the_alignment_display() { return only<ConsoleAlignment>(); }
MoveConsent& the_move_consent() { return only<UnaskedMoves>(); }
Stepping& the_stepping() { return only<UnattendedStepping>(); }

WaitServer& the_wait_server() { return only<InstanceEvents>(); }
ProgramStore& the_program_store() { return only<StoredPrograms>(); }
TipMachine& the_tip_machine() { return only<ControlledMachine>(); }
Language& the_language() { return only<InterpretedLanguage>(); }
RunningProgram& the_running_program() { return only<InterpretedProgram>(); }
ScanRecorder& the_scan_recorder() { return only<ScanPrograms>(); }
Measuring& the_measuring() { return only<MeasuringCommands>(); }
SheetMetal& the_sheet_metal() { return only<SheetMetalCommands>(); }
Output& the_output() { return only<ReportsWithoutDrivers>(); }
ContourAnalysis& the_contour_analysis() { return only<contour::ServedAnalysis>(); }
Statistics& the_statistics() { return only<StatisticsLink>(); }
Peers& the_peers() { return only<PeerStations>(); }
PlotView& the_plot_view() { return only<plot::PaperPlotView>(); }
CadModel& the_cad_model() { return cad::model(); }
plot::ShownModel& plot::the_shown_model() { return cad::shown_model(); }

// These need windows
Frame& the_frame() { return only<NoFrame>(); }
MeasureDisplay& the_measure_display() { return only<NoMeasureDisplay>(); }
ProgramView& the_program_view() { return only<NoProgramView>(); }
ArgumentDefaults& the_argument_defaults() { return only<NoArgumentDefaults>(); }
Learning& the_learning() { return only<NoLearning>(); }
plot::PlotScreen& plot::the_plot_screen() { return only<NoPlotScreen>(); }

}  // namespace qt7
