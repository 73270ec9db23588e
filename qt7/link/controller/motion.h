// Targets of moves, and the moves of the rotary table, alike for every kind of controller.
#pragma once
#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

Vec3 to_machine(Vec3 point);  // from table coordinates, without the tip's offset
Vec3 direction_to_machine(Vec3 direction);
// The point as the machine must be told, so that it arrives there in spite of its errors. Refuses
// what is no position.
[[nodiscard]] int compensate(const Vec3& machine, Vec3& corrected);
[[nodiscard]] int good_move(const Vec3& machine, Vec3& corrected);  // and what is out of reach

[[nodiscard]] int rotate();                // the table, to vtalk.W
[[nodiscard]] int alldrive();              // axes to vtalk.xyz, table and wrist together
[[nodiscard]] int settle_table();          // one that was halted outside of 0 to 360 degrees
[[nodiscard]] int wait_for_head();         // until the wrist may turn or has turned
[[nodiscard]] int pause_before_contact();  // see PositionToContact

}  // namespace qt7
