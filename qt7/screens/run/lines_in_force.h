// A program that is continued has lines that set units, alignment, tip, mode and reports. What is
// learned behind them means the same in a run only if they have been carried out in this sitting.
#pragma once
#include <cstdint>
#include <string>

#include "qt7/screens/run/setting_lines.h"

namespace qt7 {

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
void insertion_begins(std::string& rest);  // which waits meanwhile
void insertion_failed();                   // its text couldn't be written
void insertion_ends();
// Learning goes on although some lines weren't carried out. Those that set units, modes and reports
// count all the same.
[[nodiscard]] int lines_stay_unknown();
void forget_lines_in_force();

void run_begins_at(int64_t position);
void run_has_stopped(int64_t position, bool at_the_end);

}  // namespace qt7
