// The open loops of a running program, and the variables and features that show their counters.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "qt7/store/records.h"

namespace qt7 {

struct Loop {
  int32_t counter = 1, start = 1, end = 0, increment = 1;
  int64_t body = 0;  // position of the command after LOOP/START
  int level = 0;
  std::string feature;  // empty: the loop has none
  int32_t identity = 0;
  int64_t stored_before = 0;  // how many features, as last_stored counts
  int64_t stored_before_turn = 0;
};

struct LoopStack {
  std::vector<Loop> loops;  // of all levels
  int32_t last_identity = 0;
};
LoopStack& loop_stack();

extern int LoopCounter;  // of the newest loop

int UpdateLoopFeature(bool counter_only);
// Brings a changed loop feature back into its loop.
int UpdateLoopStack(const FeatureRec& feature);

}  // namespace qt7
