// The 18 values that a report can hold of each feature.
#pragma once
#include "qt7/foundation/text/units.h"

namespace qt7 {

// Places in an AxisTable, and of the letters in kReportAxes: position; polar radius and angle in
// the standard plane; spherical radius, azimuth, elevation; direction; three sizes (R is a plane's
// distance, A an angle); form error; further size; true position, a diameter; distance from the
// nominal point of sheet metal.
namespace axis {
enum : int { X, Y, Z, U, V, L, M, N, I, J, K, R, D, A, F, S, T, P, kCount };
}  // namespace axis

constexpr bool is_coordinate(int axis) { return axis <= axis::N; }

constexpr UnitKind axis_unit(int axis) {
  switch (axis) {
    case axis::V:
    case axis::M:
    case axis::N:
    case axis::A:
      return kAngle;
    case axis::I:
    case axis::J:
    case axis::K:
      return kNoUnit;
    default:
      return kLength;
  }
}

}  // namespace qt7
