// The measuring program for machines with the brand controller.
#include "qt7/gui/frame/startup.h"
#include "qt7/link/machine_controller.h"
#include "qt7/main/measuring_program.h"

namespace qt7 {

MachineController& controller() { return brand_controller(); }

}  // namespace qt7

int main(int argc, char** argv) {
  qt7::register_measuring_program();
  qt7::run_measuring_program(argc, argv);
}
