// Reads the line of the brand controller.
#include "ctl/port_process.h"

int main(int argc, char** argv) {
  return qt7::ctl::run_port_process(
      {qt7::kVarel, "VRXportpump", "VRXPORTPUMP", "/u/qt7/xeq/vrxctllink.exe", "VAREL", nullptr},
      argc, argv);
}
