// Loops, jumps and comparisons inside one program level.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/interpreter/values/loop_stack.h"

namespace qt7 {

int InitLoopStack();
void ReleaseStack();
// Ends the newest loop of the current level; -20 when there is none.
int PopLoopStack();

const std::vector<Loop>& open_loops();               // of all levels
void restore_loops(const std::vector<Loop>& loops);  // those of closed levels are left out
// The current level's commands behind the position have moved; the one at it is new.
void move_loops(std::vector<Loop>& loops, int64_t position, int64_t shift);
void move_loops(int64_t position, int64_t shift);
// The operator jumps there: the current level's loops end unless the position lies in them.
void keep_loops_around(int64_t position);

// While it lives the current level is compiled anew. Its open loops follow their commands; when
// loops were added or removed nobody can tell which is which, and they end.
class FollowingLoops {
 public:
  FollowingLoops();
  ~FollowingLoops();
  FollowingLoops(const FollowingLoops&) = delete;

 private:
  std::vector<int64_t> bodies_;  // of all loops of the program as it was
};

// 0: the label is no loop variable. 1: done, position is where execution goes on.
int BranchLoop(std::string_view label, int64_t& position);
// Whether a jump to the label continues or leaves a loop of the current level.
bool is_loop_jump(std::string_view label);

// What a command of BRANCH would do with the present values: 1 jump or run its command, 0 nothing,
// or an error when that can't be told.
int comparison_holds(Co co);
// The command of a line that BRANCH/RUN has as a text.
int command_in_text(const std::string& line, Co& command);

void register_flow_handlers();

}  // namespace qt7
