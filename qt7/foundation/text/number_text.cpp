#include "qt7/foundation/text/number_text.h"

#include <cmath>
#include <cstdint>
#include <iterator>

#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"

namespace qt7 {
namespace {

constexpr double kPowersOfTen[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9};

// Below this a product is off by far less than the margin, so it rounds as the exact value does.
constexpr double kLargestScaled = 1e12, kMarginOfHalf = 1e-3;

// `units` counts the last decimal.
std::string text_of_units(uint64_t units, bool negative, int decimals) {
  char digits[24];
  char* first = std::end(digits);
  const bool has_sign = negative && units != 0;
  for (int place = 0; place <= decimals || units != 0; ++place, units /= 10) {
    if (place == decimals && place > 0) *--first = '.';
    *--first = static_cast<char>('0' + units % 10);
  }
  if (has_sign) *--first = '-';
  return {first, std::end(digits)};
}

}  // namespace

std::string fixed_text(double value, int width, int decimals) {
  // Drawings and plots have millions of numbers, and printf takes ten times as long.
  if (width == 0 && decimals >= 0 && decimals < std::ssize(kPowersOfTen)) {
    const double scaled = std::abs(value) * kPowersOfTen[decimals];
    if (scaled < kLargestScaled) {
      const auto units = static_cast<uint64_t>(scaled);
      const double above_half = scaled - static_cast<double>(units) - 0.5;
      if (std::abs(above_half) > kMarginOfHalf)
        return text_of_units(units + (above_half > 0), value < 0, decimals);
    }
  }
  const std::string text = format_text("%*.*f", width, decimals, value);
  const bool is_signed_zero =
      text.find('-') != text.npos && text.find_first_not_of(" -0.") == text.npos;
  return is_signed_zero ? format_text("%*.*f", width, decimals, 0.0) : text;
}

std::string user_value_text(int kind, double value, int width, int decimals) {
  const bool packed = kind == kAngle && unit_modes().angle_format == 2;
  return fixed_text(packed ? rounded_dms(value, decimals) : value, width, decimals);
}

}  // namespace qt7
