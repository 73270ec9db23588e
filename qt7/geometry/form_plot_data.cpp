#include "qt7/geometry/form_plot_data.h"

#include <algorithm>
#include <array>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

FeatureRec seen_from(const FeatureRec& feature, const AlignRec& frame) {
  FeatureRec moved = feature;
  a_mach2part(feature.xyz, true, frame, moved.xyz);
  a_mach2part(feature.ijk, false, frame, moved.ijk);
  return moved;
}

int build_frame(const FeatureRec& feature, const Vec3& reference, const double origin[3]) {
  const int kind = kind_of(feature);
  if (kind != kLine && kind != kCircle && kind != kPlane) return kErrFeatureKind;
  if (kind != kLine) {
    if (build_rotmat(reference.v) < 0) return kErrFrame;
  } else {
    const Vec3 across = cross(reference, feature.ijk);
    for (int i = 0; i < 3; ++i) {
      featalign.matrix[i][0] = feature.ijk[i];
      featalign.matrix[i][1] = across[i];
      featalign.matrix[i][2] = reference[i];
    }
  }
  std::copy_n(origin, 3, featalign.origin);
  featalign.state = 1;
  return kOk;
}

}  // namespace

int setupplot(const FeatureRec& feature, std::span<const SetPoint> hits,
              const double reference_direction[3], const double origin[3], double smallest[3],
              double largest[3]) {
  if (hits.size() > kMaxHits) return kErrTooManyHits;
  if (const int result = build_frame(feature, reference_direction, origin); result < 0)
    return result;
  const AlignRec& part = cv()->part_alignment;
  const FeatureRec in_part = seen_from(feature, part), in_frame = seen_from(feature, featalign);
  a_mach2part(smallest, true, part, smallest);
  a_mach2part(largest, true, part, largest);
  std::array<SetPoint, kMaxHits> points;
  for (size_t i = 0; i < hits.size(); ++i) a_mach2part(hits[i].xyz, true, featalign, points[i].xyz);
  const int32_t count = static_cast<int32_t>(hits.size());

  std::string path;
  if (const int result = f_MakeName(feature.name.view(), kFormPlotFile, path); result < 0)
    return result;
  SafeFile file;
  if (const int result = file.open(path); result < 0) return result;
  lprintf(0x3fffffff, "pmax: %lf %lf %lf\n", largest[0], largest[1], largest[2]);
  lprintf(0x3fffffff, "pmin: %lf %lf %lf\n", smallest[0], smallest[1], smallest[2]);
  lprintf(0x3fffffff, "ipts = %d\n", count);
  FileHead head;
  f_SetFileHead(kFormPlotFile, head);
  int result = file.write(&head, sizeof head);
  const auto write = [&](const void* bytes, size_t size) {
    if (result == kOk) result = file.write(bytes, size);
  };
  write(&in_part, sizeof in_part);
  write(&in_frame, sizeof in_frame);
  write(largest, 3 * sizeof *largest);
  write(smallest, 3 * sizeof *smallest);
  write(&count, sizeof count);
  write(points.data(), sizeof points);
  return result == kOk ? file.commit() : result;
}

void forget_form_plot_data(std::string label) {
  std::string path;
  if (label.empty() || fix_feature_name(label) != kOk) return;
  if (f_MakeName(GetElementName(label), kFormPlotFile, path) == kOk) remove_file(path);
}

}  // namespace qt7
