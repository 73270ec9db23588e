// Numbers in the texts that translators write. A value that shows as zero has no sign.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

inline constexpr int kDefaultDecimals = 6;
inline constexpr std::size_t kLongestArgument = 24;  // of a statement

// As "%.*f".
std::string fixed_number(double value, int decimals = kDefaultDecimals);
// The same without trailing zeros and without a trailing point.
std::string short_number(double value, int decimals = kDefaultDecimals);

// Whether a program can hold a number that was written so: it is finite, and not too long.
bool is_argument(std::string_view number);

}  // namespace qt7
