#include "xeq/translate/numbers.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <string_view>

namespace qt7 {

std::string fixed_number(double value, int decimals) {
  constexpr int kMostDecimals = 40, kMostDigits = 310;
  char buffer[kMostDigits + kMostDecimals + 2];
  decimals = decimals < 0 ? kDefaultDecimals : std::min(decimals, kMostDecimals);
  const char* end =
      std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, decimals).ptr;
  std::string_view text(buffer, end);
  if (text[0] == '-' && text.find_first_not_of("-0.") == text.npos) text.remove_prefix(1);
  return std::string(text);
}

std::string short_number(double value, int decimals) {
  if (std::abs(value) < INT_MAX && value == static_cast<int>(value))  // most of them are
    return std::to_string(static_cast<int>(value));
  std::string text = fixed_number(value, decimals);
  if (text.find('.') == text.npos) return text;
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

}  // namespace qt7
