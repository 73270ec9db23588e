// How program, machine and sitting stood when a macro or screen began to learn, so that all it has
// written can be taken back.
#pragma once
#include <cstdint>

#include "qt7/interpreter/run/what_counts.h"
#include "qt7/measure/machine_state.h"

namespace qt7 {

struct FrameStart {
  int64_t position = 0;  // in the stored program
  WhatCounts counted;
  MachineStateRec settings;
  int64_t last_stored = 0;  // of the features
};

FrameStart frame_start(int64_t position);
// All but the program itself. The features that have come since are forgotten.
void go_back_to(const FrameStart& start);

}  // namespace qt7
