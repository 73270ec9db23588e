#include "qt7/geometry/alignment/coordinates.h"

#include <algorithm>
#include <cstring>

#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {
namespace {

constexpr int kPartPlane = 7;  // the first of the standard features that a part alignment names

bool same(const AlignRec& a, const AlignRec& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

}  // namespace

bool PartCoordinates::operator==(const PartCoordinates& other) const {
  return inch == other.inch && angle_format == other.angle_format &&
         second_angle_format == other.second_angle_format && same(part, other.part) &&
         same(model, other.model);
}

PartCoordinates present_coordinates() {
  const StatusSegment& status = *cv();
  return {
      .inch = status.inch,
      .angle_format = status.angle_format,
      .second_angle_format = status.second_angle_format,
      .part = status.part_alignment,
      .model = the_cad_model().CadAlignment(),
      .source = AlignInfo,
      .aligned_by = {StandList[kPartPlane], StandList[kPartPlane + 1], StandList[kPartPlane + 2]},
      .level = Misc.level};
}

void put_back(const PartCoordinates& coordinates) {
  if (coordinates == present_coordinates()) return;
  StatusSegment& status = *cv();
  status.inch = coordinates.inch;
  status.angle_format = coordinates.angle_format;
  status.second_angle_format = coordinates.second_angle_format;
  status.units_changed = 1;
  status.part_alignment = coordinates.part;
  if (coordinates.part.state)
    BuildStdAlign();
  else
    StdAlignInit();
  std::ranges::copy(coordinates.aligned_by, StandList + kPartPlane);
  AlignInfo = coordinates.source;
  Misc.level = coordinates.level;
  the_cad_model().TakeCadAlignment(coordinates.model);
}

}  // namespace qt7
