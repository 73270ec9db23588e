// Whose a controller's line is, and what stops a machine at once. Whichever process survives the
// others sends it.
#pragma once
#include <sys/file.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <string_view>

#include "qt7/ipc/serial_ports.h"

namespace qt7 {

// Until the descriptor and its copies are closed. False: another program has the line, perhaps one
// of another installation, and either would take the other's replies.
inline bool claim_line(int line) {
  return flock(line, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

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
