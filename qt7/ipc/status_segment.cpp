#include "qt7/ipc/status_segment.h"

#include "qt7/foundation/units.h"

namespace qt7 {
namespace {

StatusSegment private_segment;
StatusSegment* segment_in_use = &private_segment;

UnitModes modes_of_segment() {
  const StatusSegment& s = *segment_in_use;
  return {s.inch, s.angle_format, s.second_angle_format, s.fahrenheit};
}

const bool units_follow_segment = [] {
  set_unit_source(modes_of_segment);
  return true;
}();

}  // namespace

StatusSegment* cv() { return segment_in_use; }

void use_status_segment(StatusSegment* segment) {
  private_segment = {};
  segment_in_use = segment ? segment : &private_segment;
}

}  // namespace qt7
