// How program, machine and sitting stood when a macro or screen began to learn, so that all it has
// written can be taken back.
#pragma once
#include <cstdint>

#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {

struct FrameStart {
  int64_t position = 0;  // in the stored program
  PartCoordinates coordinates;
  MachineStateRec settings;
  AxisTable tolerance;
  int64_t last_stored = 0;  // of the features
};

FrameStart frame_start(int64_t position);
// All but the program itself. The features that have come since are forgotten.
void go_back_to(const FrameStart& start);

}  // namespace qt7
