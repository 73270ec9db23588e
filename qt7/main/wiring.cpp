// What the measuring program is made of. Each build's own file adds its controller.

#include "qt7/foundation/wiring.h"
#include "qt7/cad/cad_roles.h"
#include "qt7/cad/contour/contour_commands.h"
#include "qt7/cad/macros/model_calculations.h"
#include "qt7/gui/frame/frame_roles.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/learn/learning_role.h"
#include "qt7/gui/macro/language/picking.h"
#include "qt7/interpreter/roles/interpreter_roles.h"
#include "qt7/link/link_roles.h"
#include "qt7/measure/measuring_role.h"
#include "qt7/measure/sheet/sheet_commands.h"
#include "qt7/partners/merge.h"
#include "qt7/partners/statistics.h"
#include "qt7/plot/report/output_role.h"
#include "qt7/plot/view/plot_window.h"
#include "qt7/plot/view/window_plot_view.h"
#include "qt7/screens/correct/step_role.h"
#include "qt7/screens/display/display_roles.h"
#include "qt7/screens/execute/alignment_windows.h"
#include "qt7/screens/execute/execute_roles.h"
#include "qt7/screens/learn/learn_roles.h"
#include "qt7/screens/macro/macro_roles.h"
#include "qt7/screens/scan/scan_role.h"
#include "qt7/store/roles/stored_programs.h"

namespace qt7 {

Program& the_program() { return only<MeasuringProgram>(); }
ToolkitHost& the_toolkit_host() { return only<MeasuringHost>(); }
Frame& the_frame() { return only<MainFrame>(); }
Station& the_station() { return only<ServedStation>(); }
WaitServer& the_wait_server() { return only<InstanceEvents>(); }
Operator& the_operator() { return only<OperatorAtWindow>(); }

ProgramStore& the_program_store() { return only<StoredPrograms>(); }
TipMachine& the_tip_machine() { return only<ControlledMachine>(); }
Language& the_language() { return only<InterpretedLanguage>(); }
RunningProgram& the_running_program() { return only<InterpretedProgram>(); }
ScanRecorder& the_scan_recorder() { return only<ScanPrograms>(); }
Measuring& the_measuring() { return only<MeasuringCommands>(); }
SheetMetal& the_sheet_metal() { return only<SheetMetalCommands>(); }
Output& the_output() { return only<ReportsAndPrinters>(); }
ContourAnalysis& the_contour_analysis() { return only<contour::ServedAnalysis>(); }
Statistics& the_statistics() { return only<StatisticsLink>(); }
Peers& the_peers() { return only<PeerStations>(); }
Learning& the_learning() { return only<CommandBufferLearning>(); }

Screens& the_screens() { return only<ModeScreens>(); }
RunWindow& run_window() { return only<ExecuteRunWindow>(); }
Stepping& the_stepping() { return only<StepWindow>(); }
DisplayScreens& display_screens() { return only<ExecuteScreens>(); }
RunDisplay& the_run_display() { return only<ScreenDisplay>(); }
AlignmentDisplay& the_alignment_display() { return only<AlignmentWindows>(); }
MeasureDisplay& the_measure_display() { return only<ScreenMeasureDisplay>(); }
MoveConsent& the_move_consent() { return only<AskedMoves>(); }
ArgumentDefaults& the_argument_defaults() { return only<RememberedDefaults>(); }
ProgramView& the_program_view() { return only<BlockListView>(); }
PlotView& the_plot_view() { return only<plot::WindowPlotView>(); }
CadCalculations& the_cad_calculations() { return only<cad::ModelCalculations>(); }
CadModel& the_cad_model() { return cad::model(); }
plot::ShownModel& plot::the_shown_model() { return cad::shown_model(); }
PlotPicking& the_plot_picking() { return only<plot::WindowPicking>(); }
plot::PlotScreen& plot::the_plot_screen() { return only<ToolkitPlotScreen>(); }
ScanScreens& the_scan_screens() { return only<ScanWindows>(); }
Macros& the_macros() { return only<MacrosInWindow>(); }
MacroScreens& the_macro_screens() { return only<MacroWindows>(); }
Corrections& the_corrections() { return only<CorrectionWindows>(); }
Companions& the_companions() { return only<CompanionWindows>(); }
LearnScreens& the_learn_screens() { return only<LearnWindows>(); }

}  // namespace qt7
