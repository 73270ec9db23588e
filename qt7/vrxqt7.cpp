// The measuring program for machines with the brand's controller.
#include "qt7/gui/core/startup.h"
#include "qt7/interpreter/life_cycle.h"
#include "qt7/link/controller.h"
#include "qt7/link/events.h"
#include "qt7/measure/feature_commands.h"
#include "qt7/plot/print_requests.h"
#include "qt7/plot/printer_commands.h"
#include "qt7/screens/execute/window.h"

int main(int argc, char** argv) {
  qt7::connect_interpreter();
  qt7::connect_measuring();
  qt7::register_printer_handlers();
  qt7::connect_printers();
  qt7::connect_processes();
  qt7::connect_controller();
  qt7::connect_gui();
  qt7::connect_execute_window();
  qt7::run_measuring_program(argc, argv);
}
