// The frame in which patterns of hits are laid out and form errors are plotted.
#pragma once
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

extern AlignRec featalign;

// Sets the rotation of featalign: Z is the axis as given, X follows the part axes. Origin and state
// stay with the caller.
[[nodiscard]] int build_rotmat(const double axis[3]);

// Angles about that Z count from the part's axis x towards y, both in their positive direction.
struct FrameAxes {
  int x, y;
};
FrameAxes frame_axes(const double axis[3]);

}  // namespace qt7
