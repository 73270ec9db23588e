// The measuring program for machines with a controller of the own protocol.
#include "qt7/gui/frame/startup.h"
#include "qt7/main/measuring_program.h"
#include "qt7/ownlink/own_controller.h"

namespace qt7 {

MachineController& controller() { return own_controller(); }

}  // namespace qt7

int main(int argc, char** argv) {
  qt7::register_measuring_program();
  qt7::run_measuring_program(argc, argv);
}
