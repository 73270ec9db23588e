#include "qt7/geometry/construct/vector_deviation.h"

#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {

int DevSign = 0;

double vector_deviation(const FeatureRec& feature, const double nominal[3]) {
  const AlignRec& part = cv()->part_alignment;
  Vec3 position, normal;
  a_mach2part(feature.xyz, !(feature.id & kUntranslated), part, position.v);
  a_mach2part(feature.ijk, false, part, normal.v);
  const Vec3 off = position - Vec3(nominal);
  const double distance = std::hypot(off[0], off[1], off[2]);
  const double along = distance > D_EN08 ? dot(off, normal) : 0;
  const bool negative = (DevSign == 0 && along > 0) || (DevSign == 1 && along < 0);
  return negative ? -distance : distance;
}

}  // namespace qt7
