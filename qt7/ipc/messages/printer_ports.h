// The spooler takes a job for a station without printers and drops it, so that programs run there.
// Whoever prints at the operator's wish asks here first.
#pragma once
#include <algorithm>

#include "qt7/ipc/messages/print_messages.h"
#include "qt7/ipc/serial_ports.h"

namespace qt7 {

inline bool station_has_printer() {
  return std::ranges::any_of(spool::kRoles, [](const spool::Role& role) {
    PortEntry port;
    return PORTgetcodes(role.name, port) >= 0 && !port.driver.empty();
  });
}

// Follows a file that no run prints, for a laser printer would keep its last page.
inline ServerMessage last_page_feed() {
  spool::PrinterSetup setup;
  setup.program_ends = setup.page_feed = 1;
  ServerMessage message;
  message.code = spool::kSetupPrinter;
  message.set(setup);
  return message;
}

}  // namespace qt7
