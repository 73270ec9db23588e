#include "qt7/screens/display/position_text.h"

#include <cmath>

#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/shown_angle.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

constexpr struct {
  char letter;
  int value;
} kLabels[] = {{'X', 0}, {'Y', 1}, {'Z', 2}, {'A', 6}, {'B', 7}, {'W', 8}};

}  // namespace

bool position_text(PositionLabel label, const double latest[9], double shown[9], FittedAxes fitted,
                   std::string& text) {
  constexpr double kSmallestChange = 1e-6, kNoAxis = -1.0;
  const auto [letter, place] = kLabels[label];
  const double value = latest[place];
  if (std::abs(value - shown[place]) < kSmallestChange) return false;
  const StatusSegment& status = *cv();
  const std::string name = {letter, ':'};
  if (label <= kShowZ) {
    text = name + fixed_text(value, 11, status.decimals);
  } else if (label == kShowW ? !fitted.table : !fitted.wrist) {
    text.clear();
    const bool was_empty = shown[place] == kNoAxis;
    shown[place] = kNoAxis;
    return !was_empty;
  } else {
    const bool table = label == kShowW;
    const int decimals = table ? status.table_decimals : status.wrist_decimals;
    const int format = table ? status.second_angle_format : int{kDegrees};
    text = name + fixed_text(deg2what(value, format, decimals), 9, decimals);
  }
  shown[place] = value;
  return true;
}

}  // namespace qt7
