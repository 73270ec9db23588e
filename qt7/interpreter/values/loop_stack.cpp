#include "qt7/interpreter/values/loop_stack.h"

#include <cmath>

#include "qt7/foundation/log.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr int kRsvStart = 0, kRsvEnd = 2, kRsvIncrement = 4;  // places in the variables' group

}  // namespace

LoopStack& loop_stack() {
  static LoopStack stack;
  return stack;
}

int LoopCounter = 0;

int UpdateLoopFeature(bool counter_only) {
  static const Loop kNoLoop{0, 0, 0, 0, 0, -1, "", 0};
  const Loop& loop = loop_stack().loops.empty() ? kNoLoop : loop_stack().loops.back();
  LoopCounter = loop.counter;
  UpdateRsvLONG(kRsvLoop, kRsvLoopCounter, loop.counter);
  if (!counter_only) {
    UpdateRsvLONG(kRsvLoop, kRsvStart, loop.start);
    UpdateRsvLONG(kRsvLoop, kRsvEnd, loop.end);
    UpdateRsvLONG(kRsvLoop, kRsvIncrement, loop.increment);
  }
  if (loop.feature.empty()) return 0;

  FeatureRec feature;
  if (const int error = FindFeature(loop.feature, feature)) return error;
  if (feature.id != kLoopRecord) {  // the name went to another feature
    loop_stack().loops.back().feature.clear();
    return 0;
  }
  feature.pts = loop.identity;  // an inner loop may have had the same name
  feature.scn[0] = loop.counter;
  if (!counter_only) {
    feature.ijk[0] = loop.start;
    feature.ijk[1] = loop.end;
    feature.ijk[2] = loop.increment;
  }
  return UpdateFeatureFile(feature);
}

int UpdateLoopStack(const FeatureRec& feature) {
  for (Loop& loop : loop_stack().loops) {
    if (loop.identity != feature.pts) continue;
    if (feature.name != loop.feature) break;
    loop.counter = whole_number(std::trunc(feature.scn[0]));
    loop.start = whole_number(std::trunc(feature.ijk[0]));
    loop.end = whole_number(std::trunc(feature.ijk[1]));
    loop.increment = whole_number(std::trunc(feature.ijk[2]));
    return 0;
  }
  lprintf(trace::kFeat, "UpdateLoopStack(%s): no such loop\n", feature.name.c_str());
  return 0;
}

}  // namespace qt7
