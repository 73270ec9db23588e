// A hit that is entered as numbers instead of touched.
#pragma once
#include <span>
#include <string>

namespace qt7 {

// Expressions of position and direction in part coordinates and the operator's unit. Without a
// direction the hit is approached from where the probe stands. The point is the centre of the tip,
// or of a ball of the diameter given; 0: it lies on the surface.
[[nodiscard]] int PutUserPoint(std::span<const std::string> texts,
                               const std::string& ball_diameter = {});

}  // namespace qt7
