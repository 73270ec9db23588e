// The commands that measure a feature: started when their line is reached, completed by DONE/.
#pragma once
#include <span>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/measure/command_table.h"
#include "qt7/store/records.h"

namespace qt7 {

// How the hits of points and 3-D lines get their probing direction; see the compensation word.
void GEOMAdjustProbeCompState(int mode);

// The hits of the current feature as a copy, since the fits change them. Never more than 360.
struct FeatureHits {
  int count = 0;
  SetPoint at[kMaxHits];
  operator std::span<SetPoint>() { return {at, static_cast<std::size_t>(count)}; }
};
[[nodiscard]] int take_hits(FeatureHits& hits);

// While a learned command's moves are simulated, the program runs as if without a controller.
// on: 1 when that is the case; off: back.
int FakeDCCInLearnFunc(bool on);
void AutoWatchCursor(const Co& co, int code);  // 1001 busy, 1002 no longer

// Start and end angle in radians of the command's arguments from `first` on; without an end angle
// the points are spread over the full range.
[[nodiscard]] int BuildEndAngleCo(const Co& co, int first, int points, double full_range,
                                  double& start, double& end);

struct ModalHitCounts {  // what the learn screens propose
  int32_t on = 0;
  int32_t circle = 0, sphere = 0, sphere_levels = 0, cylinder = 0, cone = 0;
};
extern ModalHitCounts ModalHits;

void register_measuring_handlers();  // of this whole folder

// See Measuring.
void begin_program();
int direct_learned_point(double* xyzijk);

}  // namespace qt7
