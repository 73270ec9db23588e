// The counter board of a machine that is moved by hand: three counters, a probe latch, hand
// buttons, a beeper, and one bit that remembers whether the machine was homed.
#pragma once
#include <array>

#include "qyd/startup/board_channel.h"

namespace qt7::qyd {

class CounterBoard {
 public:
  bool IsMX();  // whether a board answers; leaves the channel closed
  bool IsMXHomed() const { return MXid_ == 'M'; }
  int OpenMX();  // 0 or a ChannelCode
  // Once the hit or the done button has been pressed: zeroes the counters and marks them homed.
  bool MXDown();
  void probe();  // notes the axes' errors, and latches a touch

  BoardChannel channel;
  using Counters = std::array<uint32_t, 3>;
  Counters latch1 = {};  // at the latest touch or hit button
  std::array<uint8_t, 3> axis_errors = {};

 private:
  uint8_t inp(int offset);
  void outp(int offset, uint8_t byte);
  uint8_t read_selected(int selection, int offset);
  uint8_t status();
  Counters read_counters(int first_offset);
  Counters readl3();

  char get_id();
  void reset_id(bool homed);
  void axinit();
  void probe_setup();
  void probe_debounce();
  bool mouse_debounce();
  void mouse();

  char MXid_ = 0;
  uint8_t maus_ = 0xFF, trailing_edge_ = 0;
  bool mhit_ = false, mdone_ = false, prben_ = false, seated_ = false, prvalid_ = false;
};

}  // namespace qt7::qyd
