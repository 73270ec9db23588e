// Tip offsets are kept in the machine's own directions, whatever the head alignment is.
#pragma once
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {

// What is added to a position that has come through the head alignment.
inline Vec3 offset_in_force(const double tip_offset[3]) {
  Vec3 offset;
  if (cv()->tip.comp == 1) a_mach2part(tip_offset, false, cv()->head_alignment, offset.v);
  return offset;
}

}  // namespace qt7
