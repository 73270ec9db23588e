// Hits that the operator takes for a running program: how many there are, which buttons the measure
// screen offers, and when it is complete.
#pragma once

namespace qt7 {

struct HitCount {
  int required = 0, taken = 0;
  int base = 0;             // hits of this screen that are in the set-point file already
  bool scan = false;        // as many as the operator likes
  bool in_batches = false;  // hits move on to the set-point file
  bool more = false;        // the operator may take more than are required
  bool stop = false;        // and ends the screen himself
};

struct HitView {
  int shown = 0;
  bool clear = false, ok = false;  // buttons
  bool complete = false;           // it ends by itself
};

// 0, or why hits can't be stored.
[[nodiscard]] int show_taken(HitCount& count, int taken, HitView& view);
bool takes_hit(const HitCount& count);
// The hit taken last is dropped; false without one.
bool drop_hit(const HitCount& count);

}  // namespace qt7
