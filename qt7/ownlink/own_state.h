// What the parts of the own-protocol link share.
#pragma once
#include <array>
#include <cstdint>
#include <optional>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::own {

enum Parameter : int {
  kAcceleration = 20,
  kUpperLimits = 21,  // X, Y, Z in counts
  kLowerLimits = 25,
  kCountsPerMm = 38,
  kSpeed = 44,
  kCountsPerTurn = 58,
  kTableSpeed = 69,
  kTableAcceleration = 70,
  kDeadZoneStart = 71,
  kDeadZoneEnd = 72,
  kServoType = 90,
  kServoModel = 91,
  kTouchProbeTicks = 93,
  kHardProbeTicks = 94,
  kParameters = 600,
};
enum ServoType : int { kCounterBoard = 5, kWithoutProbeVectors = 6 };

// X, Y, Z and W in counts; none where it isn't known.
using AxisTargets = std::array<std::optional<int32_t>, 4>;

struct OwnState {
  std::array<int32_t, kParameters> kerrowservo = {};
  struct {
    Vec3 upper, lower;
  } axesdata;  // mm
  int32_t ttpijkupd = 0, hrdijkupd = 0;
  AxisTargets lastposition;   // a move leaves out the axes that stay there
  bool probe_wanted = false;  // the last word about the probe was "on"

  int servo_type() const { return kerrowservo[kServoType]; }
};
inline OwnState state;

}  // namespace qt7::own
