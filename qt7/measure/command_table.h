// The commands that measure one feature until DONE/: where their nominal values stand, and how many
// hits they need.
#pragma once
#include <cstdint>

#include "qt7/store/records.h"

namespace qt7 {

// Arguments by number, -1 for none.
struct MeasuringCommand {
  int32_t code;
  int minimum_hits;
  int plane;     // name of the reference plane
  int selector;  // inner or outer
  int count;     // of points
  int position, direction, second_position;
  int diameter, second_diameter, width, length;
  int normal;        // of the sheet that the feature is in
  int angles;        // start angle; the end angle follows
  int learned_hits;  // from which its empty arguments are filled
  int manual_hits;   // asked for by hand; below 0 the setting that holds them, 0 as it was
};

const MeasuringCommand* measuring_command(int32_t code);  // null: none of them

// The selector of round features. Inner features may be reached on arcs.
enum Side : int { kInner = 0, kInnerOnArcs = 1, kOuter = 2 };

}  // namespace qt7
