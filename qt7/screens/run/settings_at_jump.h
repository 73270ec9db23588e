// What counts at a line: what counted when the last line above it or it itself began, with the
// lines from there on that set something. If anything else lies between, only a run can tell.
#pragma once
#include <cstdint>

namespace qt7 {

// The program is to go on at the goal. Alignment and tip stay as they are.
[[nodiscard]] int take_settings_at(int64_t goal, int64_t stopped_at);
bool counts_inches_at(int64_t goal, int64_t stopped_at);

struct JumpDoubts {
  bool alignment_or_tip = false;  // lines between set it, and it stays
  bool turns = false;             // lines between turn table or head, which stay as they are
  bool judging = false;           // units, nominals or work plane may be others there
  bool others_count = false;      // than now
};
JumpDoubts doubts_at_jump(int64_t goal, int64_t stopped_at);

}  // namespace qt7
