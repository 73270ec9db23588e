// The probe's position as the screens show it.
#pragma once
#include <string>

namespace qt7 {

enum PositionLabel { kShowX, kShowY, kShowZ, kShowA, kShowB, kShowW, kPositionLabels };

struct FittedAxes {
  bool wrist = false, table = false;
};

// latest and shown: X, Y, Z, a direction, A, B, W. False: the label still shows the right text;
// else shown gets the value.
bool position_text(PositionLabel label, const double latest[9], double shown[9], FittedAxes fitted,
                   std::string& text);

}  // namespace qt7
