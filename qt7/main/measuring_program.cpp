#include "qt7/main/measuring_program.h"

#include "qt7/cad/cad_roles.h"
#include "qt7/cad/contour/contour_commands.h"
#include "qt7/cad/translate/current_drawing_plot.h"
#include "qt7/cad/translate/translate_commands.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/partners/merge.h"
#include "qt7/partners/statistics.h"
#include "qt7/plot/commands/plot_commands.h"
#include "qt7/plot/report/printer_commands.h"
#include "qt7/plot/report/report_commands.h"
#include "qt7/plot/view/window_plot_view.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/macro/learn_entry.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/results/results_screen.h"
#include "qt7/screens/scan/acquisition.h"

namespace qt7 {

void register_measuring_program() {
  register_interpreter_handlers();
  register_measuring_handlers();
  register_report_handlers();
  register_printer_handlers();
  plot::register_plot_handlers();
  cad::register_cad_handlers(plot::pick_features);
  register_statistics_handlers();
  register_merge_handlers();
  register_translate_commands(current_drawing_plot());
  contour::register_contour_handlers();
  register_frame_hooks();
  register_execute_hooks();
  register_macro_screens();
  register_results_screen();
  register_measure_screen();
  register_acquisition();
}

}  // namespace qt7
