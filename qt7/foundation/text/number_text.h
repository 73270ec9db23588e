// Measured numbers as people read them.
#pragma once
#include <string>

namespace qt7 {

// As "%*.*f", but a value that shows as zero has no sign.
std::string fixed_text(double value, int width, int decimals);

// The same for a value of this kind that is in the operator's units already.
std::string user_value_text(int kind, double value, int width, int decimals);

}  // namespace qt7
