// A program that is continued has lines that set units, alignment, tip, mode and reports. What is
// learned behind them means the same in a run only if they have been carried out in this sitting.
#pragma once
#include <cstdint>
#include <limits>

namespace qt7 {

inline constexpr int64_t kBehindEnd = std::numeric_limits<int64_t>::max();  // of the program

enum class LinesAbove {
  kInForce,
  kRepeatable,  // repeat_lines_above carries them out without a run
  kOnlyByARun,  // they depend on what was measured, or on the way through the program
};
LinesAbove lines_above();
[[nodiscard]] int repeat_lines_above();

// All that the current program holds before `limit`, and its callers, has been carried out, as each
// command was learned.
void lines_were_learned(int64_t limit = kBehindEnd);
// A call that was learned has run, perhaps through errors.
void call_has_returned(int calling_level);
// When the whole program had been carried out before an insertion, and nothing has run since,
// learning goes on behind it as it would have without. Otherwise the lines count as not carried
// out.
void insertion_begins();
void insertion_ends();
// Learning goes on although some lines weren't carried out. Those that set units, modes and reports
// count all the same.
[[nodiscard]] int lines_stay_unknown();
void forget_lines_in_force();

// The units of lengths and angles that the lines above a place name count there, also after a jump
// over them. Behind a jump back so do the nominals and the work plane, where the place
// has run or the text tells. What else is set between stays as it is.
[[nodiscard]] int take_units_above(int64_t position);
[[nodiscard]] int judge_as_at(int64_t position);
// A feature that is inserted is measured in the work plane of the lines in front of it.
[[nodiscard]] int take_work_plane_above(int64_t position);
bool counts_inches_at(int64_t goal, int64_t stopped_at);  // after a jump there
[[nodiscard]] int count_lengths_in(bool inches);
struct PassedOver {
  bool units = false, alignment_or_tip = false;
};
PassedOver settings_between(int64_t one, int64_t other);

void run_begins_at(int64_t position);
void run_has_stopped(int64_t position, bool at_the_end);

}  // namespace qt7
