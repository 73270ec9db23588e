// Reads the line of the controller with the maker's own protocol.
#include "ctl/port_process.h"

int main(int argc, char** argv) {
  return qt7::ctl::run_port_process({qt7::kOwnServo, "portpump", "PORTPUMP",
                                     "/u/qt7/xeq/ctllink.exe", "T&K", "/u/tmp/portpump.debug"},
                                    argc, argv);
}
