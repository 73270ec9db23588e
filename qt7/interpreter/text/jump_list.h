// The running program as a list of lines, for the screen that starts the execution elsewhere.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct JumpLine {
  int32_t position_low = 0, position_high = 0;  // of the command
  uint8_t may_start = 0;
  FixedText<207> text;
};
static_assert(sizeof(JumpLine) == 216 && offsetof(JumpLine, may_start) == 8 &&
              offsetof(JumpLine, text) == 9);

// Writes the list; path receives its name. Index of the line at which the execution stands, or an
// error.
int BuildJ2L(std::string& path);
void InitJ2L();  // removes the list

}  // namespace qt7
