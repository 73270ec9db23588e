// Moves of the axes, the rotary table and the wrist, to the target in link_state.writemach.
#pragma once

namespace qt7 {

// The point as the machine must be told, so that it arrives there in spite of its errors. Refuses
// what is no position.
[[nodiscard]] int good_move(const double point[3], double corrected[3]);
void to_machine(const double point[3], double machine[3]);  // from table coordinates, corrected

enum MoveKind : int { kPositioning = 0, kMeasuring = 1 };
[[nodiscard]] int driver(MoveKind kind);
[[nodiscard]] int cirdriver();  // touches a point that is approached on a circle
void SaveMoveCenter(const double center[3]);
[[nodiscard]] int rotate();    // the table, to vtalk.W
[[nodiscard]] int alldrive();  // axes, table and wrist together
[[nodiscard]] int fplretract();
[[nodiscard]] int wait_for_head();  // until the wrist may turn or has turned

}  // namespace qt7
