// The way of the probe into a hole or slot of a sheet, and out again.
#pragma once
#include <functional>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

// featalign lies in the sheet, and `in` and `out` are points of it where the ball has room. For the
// touches the frame is lowered to where the ball is while the shaft touches.
[[nodiscard]] int through_sheet(const Vec3& in, const Vec3& out,
                                const std::function<int()>& touches);

}  // namespace qt7
