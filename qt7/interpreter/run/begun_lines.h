// What counted when each of the program's lines began, as far as that still tells what counts
// there: a line that begins otherwise than before ends it for those behind.
#pragma once
#include <cstdint>
#include <memory>

#include "qt7/interpreter/run/what_counts.h"

namespace qt7 {

struct Co;

void program_begins();                      // nothing of it has run
void keep_settings_of_caller(bool learns);  // a subroutine is about to begin
void level_ends();
// Empty: the current level is no subroutine.
std::shared_ptr<const WhatCounts> counted_at_call();
// Empty also for one that existed before.
std::shared_ptr<const WhatCounts> counted_before_learning();

struct BegunLine {
  int64_t position = 0;
  std::shared_ptr<const WhatCounts> counted;
  int64_t reported = 0;  // values for the statistics
};
void line_begins(const Co& co);
void program_stands_at(int64_t position);
// The machine was at the command of that number: what began later hasn't begun.
void program_had_read_ahead(int32_t number);
// On the current level. The last line at or above the position; at -1 the level's start.
BegunLine begun_above(int64_t position);
void forget_begun_lines(int64_t behind);

// While it lives the current level is compiled anew, perhaps from another text. What counted up to
// the first change is still known.
class FollowingBegunLines {
 public:
  FollowingBegunLines();
  ~FollowingBegunLines();
  FollowingBegunLines(const FollowingBegunLines&) = delete;
};
void program_changes_place();  // the stored one can't be read when it is compiled
// Lines in front of it have run, and would make the same features again.
int64_t features_stand_to();

// The operator has gone back to there: what the program reports again counts once.
void values_come_again_from(int64_t position);

}  // namespace qt7
