#include "qt7/measure/scan/scan_touch.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/measure/machine.h"

namespace qt7 {
namespace {

constexpr int kRetractBack = 1;  // the way that the probe came

int TakeSCANPoint(const Vec3& target, const Vec3& direction) {
  if (const int error = ResetPB()) return error;
  direction.copy_to(vtalk.ijk);
  (target - vtalk.prehit * direction).copy_to(vtalk.xyz);
  if (const int error = request(CCFIRSTPREHIT)) return error;
  target.copy_to(vtalk.xyz);
  direction.copy_to(vtalk.ijk);
  return request(CCMEASMOVE);
}

}  // namespace

ScanProbe::ScanProbe()
    : approach_(vtalk.prehit), retract_(vtalk.retract), retract_mode_(vtalk.retmode) {
  vtalk.retmode = kRetractBack;
}

ScanProbe::~ScanProbe() {
  const LeaveLinkErrors for_the_next_request;
  (void)keep_distance_for(Target::kBallCentre);  // the scan's own result counts
  vtalk.retmode = retract_mode_;
}

int ScanProbe::keep_distance_for(Target kind) {
  if (kind == distances_) return 0;
  distances_ = kind;
  const double more = kind == Target::kMaybeSurface ? probe_radius() : 0;
  vtalk.prehit = approach_ + more;
  vtalk.retract = retract_ + more;
  return request(CCMOVEDEFAULT);
}

int ScanProbe::TakeContourPoint(const Vec3& target, const Vec3& direction, Target kind,
                                SetPoint& measured) {
  if (const int error = keep_distance_for(kind)) return error;
  if (const int error = TakeSCANPoint(target, direction)) return error;
  pending_error_ = CheckPoints(1, 0);
  const int unread = GetPoint(measured);
  if (unread >= 0) return 0;
  return pending_error_ ? pending_error_ : unread;
}

int ScanProbe::WriteContourPoint(const SetPoint& measured, std::string_view caller) {
  const int targets = learning() ? kAppendLearned : kForceMeasured;
  const int answer = AppendScanPoint(caller, measured, op::kMeasure, targets, 0);
  return answer == kHitTaken ? 0 : answer == kNoScanOpen ? kErrNoScanOpen : answer;
}

void trace_in_scan(const char* name, const Vec3& vector) {
  lprintf(kScanTrace, "%s: %lf %lf %lf\n", name, vector[0], vector[1], vector[2]);
}

}  // namespace qt7
