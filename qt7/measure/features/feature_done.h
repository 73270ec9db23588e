// DONE/ completes a measuring command: its hits are fitted, and the feature is stored.
#pragma once
#include "qt7/measure/features/feature_commands.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/records.h"

namespace qt7 {

// By the command's code. A failed fit stores nothing.
[[nodiscard]] int complete_feature(Co& co);
// Only the fit, into CurFeat. The hits move to the surface.
[[nodiscard]] int fit_feature(Co& co, FeatureHits& hits);

// A fit on trial leaves the open feature and the work plane as they were, and makes no form plot.
class Trial {
 public:
  Trial();
  ~Trial();
  Trial(const Trial&) = delete;
  Trial& operator=(const Trial&) = delete;

 private:
  const FeatureRec feature_;
  const MeasuringContext context_;
  const int compensation_;
};

int N_38199(Co& co, int done);

}  // namespace qt7
