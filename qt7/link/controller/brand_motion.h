// The brand controller's lines for moves and touches.
#pragma once
#include "qt7/geometry/vector_matrix.h"

namespace qt7::brand {

enum MoveKind : int { kPositioning = 0, kMeasuring = 1 };
[[nodiscard]] int driver(MoveKind kind, const Vec3& machine);
[[nodiscard]] int first_approach();  // only booked: the probing line makes its own approach
void SaveMoveCenter(const double center[3]);
[[nodiscard]] int measuring_move(bool on_circle);
[[nodiscard]] int queue_table_move(const Vec3& corrected);
[[nodiscard]] int queue_combined_move(const Vec3& corrected, bool wrist_turns);

}  // namespace qt7::brand
