// Numbers in the texts that translators write. A value that shows as zero has no sign.
#pragma once
#include <string>

namespace qt7 {

inline constexpr int kDefaultDecimals = 6;

// As "%.*f", and several times as fast.
std::string fixed_number(double value, int decimals = kDefaultDecimals);
// The same without trailing zeros and without a trailing point.
std::string short_number(double value, int decimals = kDefaultDecimals);

}  // namespace qt7
