// Straight, circular and measuring moves. Nothing of a refused one is queued or booked.
#pragma once
#include "qt7/geometry/vector_matrix.h"

namespace qt7::own {

[[nodiscard]] int check_limits(const Vec3& corrected);

[[nodiscard]] int move_to(const Vec3& machine);
[[nodiscard]] int circular_move();   // about vtalk.center to vtalk.xyz
[[nodiscard]] int measuring_move();  // approach, touch and retract
[[nodiscard]] int queue_table_move(const Vec3& corrected);
[[nodiscard]] int queue_combined_move(const Vec3& corrected, bool wrist_turns);
[[nodiscard]] int queue_wrist_move();

}  // namespace qt7::own
