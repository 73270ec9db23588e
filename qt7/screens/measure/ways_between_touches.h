// A run goes straight to a touch and on to the next, but the hand that has learned them went
// around.
#pragma once

namespace qt7 {

// Moves around the boss, shaft or ball that has just been measured, wherever the straight way from
// touch to touch, or to the first one, leads through it. Where the operator has learned moves, they
// are left to him.
[[nodiscard]] int learn_ways_between_touches(bool& all_known);

}  // namespace qt7
