// The measuring program for machines with the brand's controller.
#include "qt7/gui/frame/startup.h"
#include "qt7/link/machine_controller.h"
#include "qt7/main/measuring_program.h"

int main(int argc, char** argv) {
  qt7::use_controller(qt7::brand_controller());
  qt7::connect_measuring_program();
  qt7::run_measuring_program(argc, argv);
}
