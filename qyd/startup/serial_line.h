// A serial line that never blocks: whoever waits for it serves the window meanwhile, and every
// wait ends by the clock.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "qt7/ipc/serial_ports.h"

namespace qt7::qyd {

inline constexpr std::string_view kLineEnd = "\r\n", kAck = "\x06", kXon = "\x11", kXoff = "\x13";

class SerialLine {
 public:
  SerialLine() = default;
  ~SerialLine() { close(); }
  SerialLine(const SerialLine&) = delete;

  // Raw, at the entry's speed. Null, or what went wrong.
  const char* open(const PortEntry& port, std::string_view device, bool flow_control);
  void close();

  void write(std::string_view bytes);   // what the line can't take yet goes out with later calls
  void overtake();                      // drops what waits in both directions, and lifts an XOFF
  std::string read();                   // what has come
  int error() const { return error_; }  // errno of the last call that failed; 0 while none has
  // With its line end. A line that is overlong or is never finished doesn't come.
  std::optional<std::string> next_line();
  void readoffjunk(double seconds);

 private:
  void send_unsent();

  int descriptor_ = -1, error_ = 0;
  std::string unsent_, unread_;
  double last_input_s_ = 0;
  bool overlong_ = false;
};

}  // namespace qt7::qyd
