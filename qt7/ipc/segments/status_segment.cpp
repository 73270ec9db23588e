#include "qt7/ipc/segments/status_segment.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/ipc/segments/segments.h"

namespace qt7 {
namespace {

constinit InstanceArea<StatusSegment> area;

UnitModes modes_of_segment() {
  const StatusSegment& s = *area.get();
  return {s.inch, s.angle_format, s.second_angle_format, s.fahrenheit};
}

const bool units_follow_segment = [] {
  set_unit_source(modes_of_segment);
  return true;
}();

}  // namespace

StatusSegment* cv() { return area.get(); }

void use_status_segment(StatusSegment* segment) { area.use(segment); }

bool attach_status_segment(int segment) { return area.attach(segment); }

void detach_status_segment() { area.detach(); }

int RemoveShmSys() { return area.remove(); }

int GetJumpError(int& error) {
  error = cv()->jump_error;
  return 0;
}

int PutJumpError(int error) {
  return area.locked(kErrAttach, [error](StatusSegment& s) { return s.jump_error = error, 0; });
}

int GetValMode(int& mode) {
  return area.locked(kErrAttach, [&mode](StatusSegment& s) { return mode = s.value_mode, 0; });
}

int PutValMode(int mode) {
  return area.locked(kErrAttach, [mode](StatusSegment& s) { return s.value_mode = mode, 0; });
}

}  // namespace qt7
