// A run goes straight from place to place, but the hand that has learned them went around.
#pragma once

namespace qt7 {

// Moves around the boss, shaft or ball that has just been measured, or over other faces, wherever
// the straight way to the first touch, or from one to the next, leads through what was touched.
// Where the operator has learned moves, they are left to him. all_known: false when nothing tells
// how to get past.
[[nodiscard]] int learn_ways_between_touches(bool& all_known);

// Likewise from the last feature to where the probe is now, in front of a move or an automatic
// feature that will be learned.
[[nodiscard]] int learn_way_out(bool is_move);

}  // namespace qt7
