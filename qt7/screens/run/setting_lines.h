// The lines of the current program that set something for those behind them.
#pragma once
#include <cstdint>
#include <functional>
#include <limits>

#include "qt7/store/records.h"

namespace qt7 {

class FollowedPlane;

inline constexpr int64_t kBehindEnd = std::numeric_limits<int64_t>::max();  // of the program

enum Effect : int {
  kSetsJudging = 1,     // units, 2-D or 3-D, nominals and reports
  kSetsModes = 2,       // how the machine moves, and the tip's data
  kSetsAlignment = 4,   // or chooses a tip, which only a run can do
  kRunsOtherLines = 8,  // which may set anything
  kJumps = 16,
  kTurns = 32  // table or head
};
bool changes_tip(const Co& co);

// Those before `limit` and the program's first end, until `use` gives an error. effect: its bits.
using UseOfLine = std::function<int(const Co& co, int effect)>;
int for_each_line(int64_t limit, const UseOfLine& use);

// Features behind are measured in the last lines' work plane, and reported in their standard one.
void take_planes(const FollowedPlane& planes);
[[nodiscard]] int take_planes_above(int64_t position);

int carry_out(Co co);

}  // namespace qt7
