// The operator has the program go on at another line: what counts there, as if the program had come
// there by itself. Alignment and tip stay as they are.
#pragma once
#include <cstdint>

namespace qt7 {

// On the way from where the program stands.
[[nodiscard]] int take_settings_at(int64_t goal, int64_t stopped_at);
bool counts_inches_at(int64_t goal, int64_t stopped_at);

struct JumpDoubts {
  bool alignment_or_tip = false;  // lines between set it, and it stays
  bool judging = false;           // units, nominals or work plane may be others there
};
JumpDoubts doubts_at_jump(int64_t goal, int64_t stopped_at);

}  // namespace qt7
