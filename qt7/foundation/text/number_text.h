// Measured numbers as people read them.
#pragma once
#include <string>

namespace qt7 {

// As "%*.*f", but a value that shows as zero has no sign.
std::string fixed_text(double value, int width, int decimals);

}  // namespace qt7
