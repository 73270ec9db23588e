// Controller command lines: composed one at a time, stamped with the program line and the state of
// the probe, and queued in the ring buffer. Without a controller nothing is queued.
#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/messages/command_tags.h"

namespace qt7 {

enum LineStep : int { kStartLine = 0, kAppend = 1, kAppendAndQueue = 2, kWholeLine = 3 };

// Stamped on the slots of probing lines. It has no bearing on their text.
inline bool aims_at_surface = false;

// Waits while the ring is full or the link is busy.
[[nodiscard]] int vareladdnode(CommandTag tag, LineStep step, std::string_view text);
// A letter, and the bytes in hexadecimal from the last one that isn't 0.
[[nodiscard]] int addbytes(char letter, const uint8_t bytes[10], LineStep step);
// X, Y, Z and on machines with a rotary table W. The slot's own W is the table angle of the status
// segment, or the one last commanded.
[[nodiscard]] int addxyz(const double position[3], bool status_angle);

[[nodiscard]] inline int send_line(CommandTag tag, std::string_view text) {
  return vareladdnode(tag, kWholeLine, text);
}

// "1.0000,-2.5000": with a decimal point in every locale.
std::string number_list(std::initializer_list<double> values, int decimals = 4);
inline std::string number_list(const double v[3], int decimals = 4) {
  return number_list({v[0], v[1], v[2]}, decimals);
}

}  // namespace qt7
