// Hits of the command that is being learned. A hit is in the count, the hit buffer and the learned
// commands, or in none of them.
#pragma once
#include <array>

namespace qt7 {

[[nodiscard]] int learn_move_here();
void meas_hit();       // the position becomes a hit
void meas_measresp();  // the first touch that isn't counted yet

// As the counters have it, but of that hit in the buffer: they may show by now where the probe went
// afterwards, and never from where it came.
std::array<double, 9> place_of_touch(int number);

// The link stores a touch and then tells of it. That word can get lost in any wait, so the buffer
// decides: `count` is called for each touch that it holds beyond the count.
void count_touches(void (*count)());
bool has_new_touches();
void remember_hits();  // after they have changed: a full buffer overwrites its first ones

}  // namespace qt7
