// The lines of the current program that set something for those behind them: units, alignment, tip,
// planes, nominals and reports.
#pragma once
#include <cstdint>
#include <functional>
#include <limits>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

inline constexpr int64_t kBehindEnd = std::numeric_limits<int64_t>::max();  // of the program

enum class Effect { kNone, kSets, kSetsInARun, kJumps };
bool changes_tip(const Co& co);

// Those before `limit` and the program's first end, until `use` gives an error.
using UseOfLine = std::function<int(const Co&, Effect)>;
int for_each_line(int64_t limit, const UseOfLine& use);
int for_each_setting(int64_t limit, const UseOfLine& use);

// What a called subroutine sets, and what is jumped over, only a run knows.
bool settings_follow_the_text(int64_t limit = kBehindEnd);

// Features behind are measured in the last lines' work plane, and reported in their standard one.
[[nodiscard]] int take_planes_above(int64_t position);
// Whether the planes are those that the lines in front of the goal make.
bool has_planes_above(int64_t goal, int64_t stopped_at);

int carry_out(Co co);
[[nodiscard]] int count_lengths_in(bool inches);
bool level_begins_in_inches();
[[nodiscard]] int use_units_at_start();
// A subroutine is judged by what its caller has set.
[[nodiscard]] int use_settings_at_start();

}  // namespace qt7
