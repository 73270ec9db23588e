// The process that reads the machine controller's line and hands every line to the link process.
#pragma once
#include "qt7/ipc/serial_ports.h"

namespace qt7::ctl {

struct PortKind {
  ServoKind servo;
  const char* program;     // in the usage line and in the texts of system errors
  const char* log_prefix;  // of each logged line
  const char* link;        // the link process, which is started first
  const char* driver;      // that the port table must name
  const char* debug_file;  // also takes the logged lines; null: none
};

int run_port_process(const PortKind& kind, int argc, char** argv);

}  // namespace qt7::ctl
