#include "ctl/pause_watch.h"

#include <cmath>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/messages/command_tags.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::ctl {
namespace {

constexpr double kElsewhere_mm = 1, kAslant_mm = 0.1, kTurned_deg = 0.1;

bool is_away(const Reading& here, const Reading& rest, double tolerance_mm) {
  return length(Vec3(here.xyz) - Vec3(rest.xyz)) > tolerance_mm ||
         std::abs(std::remainder(here.table_angle - rest.table_angle, 360)) > kTurned_deg;
}

}  // namespace

void PauseWatch::follow_hits(int tag) {
  if (tag == kSwitchPrintsOff || tag == kSwitchScanOff) takes_hits_ = false;
  if (tag != kSwitchHitsOn && tag != kSwitchScanningHitsOn && tag != kSwitchScanOn) return;
  takes_hits_ = true;
  forget();
}

void PauseWatch::begin() {
  if (cv()->LearnMode != kIdleMode && !takes_hits_) comes_to_rest();
}

void PauseWatch::comes_to_rest() {
  if (!driven_aside_) rest_ = here_;  // else he may drive back to where it stood first
}

bool PauseWatch::may_go_on(Work work) {
  driven_aside_ = rest_ && is_away(here_, *rest_, work == kTouch ? kAslant_mm : kElsewhere_mm);
  const bool may = !driven_aside_ || work == kNothing;
  // Who learns says before each move where the machine shall go.
  if (!driven_aside_ || learning()) forget();
  return may;
}

void PauseWatch::forget() {
  rest_.reset();
  driven_aside_ = false;
}

}  // namespace qt7::ctl
