// The measuring program for machines with a controller of the own protocol.
#include "qt7/gui/frame/startup.h"
#include "qt7/main/measuring_program.h"
#include "qt7/ownlink/own_controller.h"

int main(int argc, char** argv) {
  qt7::use_controller(qt7::own_controller());
  qt7::connect_measuring_program();
  qt7::run_measuring_program(argc, argv);
}
