// Moves of the tool rack: one kind has a door and a slide on the controller's outputs, the other
// takes letters on a serial line of its own.
#pragma once
#include <cstdint>

#include "qt7/foundation/error_codes.h"

namespace qt7 {

int rackinit();  // selects the probe input of the rack or of the head
[[nodiscard]] int extendrack();
[[nodiscard]] int retractrack();
bool rack_stands_out();  // as the inputs were last read: its door is open, or the slide is out
[[nodiscard]] int resetrack();
[[nodiscard]] int disablerack();
[[nodiscard]] int enablerack();
[[nodiscard]] int move_tool_rack(int action);  // 0 disable, 1 enable, 2 reset, 3 retract, 4 extend

// One byte of the outputs, of which the bits in `keep` stay. Then, up to so many seconds, waits for
// bits of an input byte.
struct OutputChange {
  uint8_t keep, set, awaited;
  int output_byte, input_byte, tries;
};
[[nodiscard]] int SetAndCheck(const OutputChange& change);

}  // namespace qt7
