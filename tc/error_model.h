// What the machine's errors do to a point: the kinematics of each machine type.
#pragma once
#include "tc/error_grid.h"

namespace qt7 {

struct CorrectionRequest {
  double point[3] = {};
  double angle = 0;       // of the rotary table in degrees
  double probe[3] = {};   // offset of the tip
  double centre[3] = {};  // of the rotary table
  bool with_table = false;
  int direction = 0;  // 0 from the machine, 1 to it, others leave the point as it is
};

// Corrects the request's point and angle.
void volcomp(const ErrorGrid& table, CorrectionRequest& request);

// The offset at a point that reaches the target, in the presence of the errors. False when there is
// no single one.
bool VolOffset(const ErrorGrid& table, const double point[3], const double target[3],
               double offset[3]);

}  // namespace qt7
