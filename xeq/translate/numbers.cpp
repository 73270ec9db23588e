#include "xeq/translate/numbers.h"

#include <algorithm>

#include "qt7/foundation/text/number_text.h"

namespace qt7 {

std::string fixed_number(double value, int decimals) {
  constexpr int kMostDecimals = 40;
  return fixed_text(value, 0, decimals < 0 ? kDefaultDecimals : std::min(decimals, kMostDecimals));
}

std::string short_number(double value, int decimals) {
  if (value == 0) return "0";  // most of them are
  std::string text = fixed_number(value, decimals);
  if (decimals == 0) return text;
  while (text.back() == '0') text.pop_back();
  if (text.back() == '.') text.pop_back();
  return text;
}

bool is_argument(std::string_view number) {
  return number.size() <= kLongestArgument && number.back() >= '0' && number.back() <= '9';
}

}  // namespace qt7
