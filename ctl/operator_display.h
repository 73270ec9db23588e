// The small terminal or jog box beside the machine that shows where the probe is. A terminal that
// takes no bytes holds nothing up: it is drawn anew when it does again.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "qt7/ipc/messages/controller_message.h"

namespace qt7::ctl {

class OperatorDisplay {
 public:
  OperatorDisplay() = default;
  ~OperatorDisplay() { OITClose(); }
  OperatorDisplay(const OperatorDisplay&) = delete;

  void configure(bool has_table, int wrist_probe_type);
  // The port table's "OIT", when a display is wanted. False: it is, but can't be opened.
  [[nodiscard]] bool OITOpen();
  void OITDisplay(const PositionRecord& position);
  void OITClear();
  void OITClose();

  struct Terminal;

 private:
  // What the frame depends on.
  struct Frame {
    int inch, table_format;
    bool table, wrist;
    bool operator==(const Frame&) const = default;
  };

  Frame wanted_frame() const;
  void do_oit();
  void addvalue(int axis, double value, int width, int decimals);
  void write(std::string_view text);

  const Terminal* terminal_ = nullptr;
  int line_ = -1;
  bool has_table_ = false, complained_ = false;
  int wrist_probe_type_ = 0;
  std::optional<Frame> drawn_;
  std::array<std::string, 6> shown_;  // X, Y, Z, W, A, B
};

}  // namespace qt7::ctl
