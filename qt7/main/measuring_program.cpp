#include "qt7/main/measuring_program.h"

#include "qt7/cad/translate/translate_commands.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/link/controller.h"
#include "qt7/link/events.h"
#include "qt7/measure/feature_commands.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/plot/report/printer_commands.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {

void connect_measuring_program() {
  connect_interpreter();
  connect_measuring();
  register_printer_handlers();
  static NoDrawingPlot no_plot_window;
  register_translate_commands(no_plot_window);
  connect_printers();
  connect_processes();
  connect_controller();
  connect_gui();
  connect_execute_window();
}

}  // namespace qt7
