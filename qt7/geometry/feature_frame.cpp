#include "qt7/geometry/feature_frame.h"

#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {

AlignRec featalign;

FrameAxes frame_axes(const double axis[3]) {
  Vec3 normal;
  a_mach2part(axis, false, cv()->part_alignment, normal.v);
  const int largest = largest_component(normal);
  const int next = (largest + 1) % 3, last = (largest + 2) % 3;
  return normal[largest] < 0 ? FrameAxes{last, next} : FrameAxes{next, last};
}

int build_rotmat(const double axis[3]) {
  const AlignRec& part = cv()->part_alignment;
  Vec3 normal;
  a_mach2part(axis, false, part, normal.v);
  Vec3 x;
  x[frame_axes(axis).x] = 1;
  x = x - dot(x, normal) / dot(normal, normal) * normal;
  if (const int result = normalise(x); result < 0) return result;
  Vec3 y = cross(normal, x);
  a_part2mach(x.v, false, part, x.v);
  a_part2mach(y.v, false, part, y.v);
  for (int i = 0; i < 3; ++i) {
    featalign.matrix[i][0] = x[i];
    featalign.matrix[i][1] = y[i];
    featalign.matrix[i][2] = axis[i];
  }
  return 0;
}

}  // namespace qt7
