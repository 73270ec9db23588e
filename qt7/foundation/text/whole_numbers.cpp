#include "qt7/foundation/text/whole_numbers.h"

#include <algorithm>
#include <cmath>

namespace qt7 {

double RoundEpsilonForInteger(double value) {
  constexpr double kWholeNumberEpsilon = 1e-10;
  const double moved = value + std::copysign(kWholeNumberEpsilon, value);
  return std::trunc(moved) == std::trunc(value) ? value : moved;
}

int32_t cut_number(double value) {
  if (std::isnan(value)) return 0;
  return static_cast<int32_t>(std::clamp(value, -2147483648.0, 2147483647.0));
}

int32_t whole_number(double value) { return cut_number(RoundEpsilonForInteger(value)); }

}  // namespace qt7
