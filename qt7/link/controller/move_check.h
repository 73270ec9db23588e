// Before each move under computer control: whether the machine can make it, and whether it may.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

enum MoveClass { kProbeMoves, kServoMoves, kWristMoves, kTableMoves, kRackMoves, kMoveClasses };

struct MoveQuestion {
  int text;
  MoveClass move_class;
  char ability;  // that the machine needs; 0: none
  int values;    // of the command that are shown; 0: the label
  int first_decimals;
};
inline constexpr int kWristMoveQuestion = 145;

// question: number of its text; the command's values from `first` on are shown. skip: the answer
// when the machine can't make the move; 0: that is an error.
[[nodiscard]] int OkayToDoDCC(int question, const Co& co, int first, int skip);
void agree_to_way();  // from where the operator has driven the probe, also during a pause
void IgnoreOkayToDoDCC(bool ignore);  // during a tool change, which was agreed to as a whole

}  // namespace qt7
