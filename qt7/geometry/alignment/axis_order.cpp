#include "qt7/geometry/alignment/axis_order.h"

#include "qt7/foundation/error_codes.h"

namespace qt7 {

int FindXYZ(std::string_view text, std::array<int, 3>& place, std::array<int, 3>& sign) {
  constexpr int kMissing = -1;
  place.fill(kMissing);
  sign.fill(1);
  int named = 0, last = 2;
  char before = '\0';
  for (const char c : text) {
    if (c == '+' || c == '-') {
      if (before == '+' || before == '-') return kErrNoSuchValue;
    } else {
      if (c < 'X' || c > 'Z') return kErrNoSuchValue;
      last = c - 'X';
      if (place[last] != kMissing) return kErrAxisTwice;
      if (before == '-') sign[named] = -1;
      place[last] = named++;
    }
    before = c;
  }
  if (named == 3) return 0;
  // The missing axes follow the named one in the order X, Y, Z, X.
  for (int step = 1; step <= 3; ++step) {
    int& missing = place[(last + step) % 3];
    if (missing == kMissing) missing = named++;
  }
  return kErrAxisCompleted;
}

}  // namespace qt7
