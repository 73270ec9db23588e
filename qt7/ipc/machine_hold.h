// What stops a machine at once. Whichever process survives the others sends it.
#pragma once
#include <termios.h>
#include <unistd.h>

#include <string_view>

#include "qt7/ipc/serial_ports.h"

namespace qt7 {

// Output that an XOFF has stopped goes on. The system only restarts what it was told to stop.
inline void restart_output(int line) {
  tcflow(line, TCOOFF);
  tcflow(line, TCOON);
}

// The own-protocol controller is held, and its queue is emptied.
inline bool send_hold(int line, int servo_kind) {
  const std::string_view hold =
      servo_kind == kVarel ? "\x1a" : "\r\nN4B60m40\r\nN4B60m42\r\nN4B60m43\r\nN4B60m41\r\n";
  restart_output(line);
  return write(line, hold.data(), hold.size()) == std::ssize(hold);
}

}  // namespace qt7
