// A hit that is entered as numbers instead of touched.
#pragma once
#include <span>
#include <string>

namespace qt7 {

// Expressions of position and direction in part coordinates and the operator's unit. Without a
// direction the hit is approached from where the probe stands.
[[nodiscard]] int PutUserPoint(std::span<const std::string> texts);

}  // namespace qt7
