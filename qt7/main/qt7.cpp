// The measuring program for machines with a controller of the own protocol. It has no link to such
// a controller yet: it works at a desk, and refuses to start at a machine.
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/upcalls.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/link/controller.h"
#include "qt7/main/measuring_program.h"

int main(int argc, char** argv) {
  qt7::connect_measuring_program();
  qt7::upcalls().InitSys = [attach = qt7::upcalls().InitSys]() -> int {
    if (qt7::without_controller()) return attach();
    std::fputs("QT7: this kind of controller can't be driven; start without a controller\n",
               stderr);
    return qt7::kErrNotOffered;
  };
  qt7::run_measuring_program(argc, argv);
}
