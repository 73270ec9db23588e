// What counted at each command when it began: units, nominals, work plane and 2-D or 3-D. Loops,
// another run and other values begin another turn, about which the former one doesn't tell.
#pragma once
#include <cstdint>
#include <string>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/places_before_moves.h"
#include "qt7/store/record_dumps.h"

namespace qt7 {

struct CountedThen {
  AxisTable nominals;
  std::string work_plane;  // with its sign
  Vec3 normal;             // of that
  int32_t made_at;         // in seconds
  int32_t system;          // Misc.msystem
  bool inches;
  bool in_doubt;
};
// Of the current level. nullptr: it hasn't begun in the present turn.
[[nodiscard]] const CountedThen* counted_then(int64_t position);
// Whether any has begun since the text was changed.
[[nodiscard]] bool has_begun();
// The operator has gone back to there: what the program reports again counts once.
void values_come_again_from(int64_t position);

// After a jump nobody may know whether what counts is what the program would have set there.
void doubt_what_counts(bool in_doubt);

// From its start on, only what has begun since counts.
struct Turn {
  int64_t start = 0, first_begun = 0, last_position = 0;
};
Turn present_turn(int level);
// number: grows with what the machine is told.
void note_begin(int32_t number, CommandPlace command);
void another_turn_begins();  // at the current level's start
void operator_goes_on_at(int64_t position);
// The program had read ahead from the command, perhaps into the next turn.
void turn_back_to(int32_t number, CommandPlace command, const Turn& turn);
void forget_turns();
void forget_turns(int level);

}  // namespace qt7
