#include "qt7/screens/display/hit_count.h"

#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

int show_in_batches(HitCount& count, HitView& view) {
  constexpr int kFull = 20, kBatch = 15;
  if (PointsRequested >= kFull) {
    const int moved = FlushNSetPoint(count.taken, kBatch);
    if (moved < 0) return moved;
    count.base += moved;
  }
  view.shown = count.taken + count.base;
  view.clear = PointsRequested > 0;
  view.ok = count.scan ? view.shown > 0 : view.shown >= count.required;
  return 0;
}

}  // namespace

int show_taken(HitCount& count, int taken, HitView& view) {
  view = {};
  count.taken = taken;
  if (count.in_batches) return show_in_batches(count, view);
  view.shown = taken;
  view.complete = taken >= count.required && !count.more && !count.stop;
  view.clear = !view.complete && taken > 0;
  view.ok = !view.complete && taken >= count.required;
  return 0;
}

bool takes_hit(const HitCount& count) {
  return count.in_batches ||
         ((count.more || count.taken < count.required) && count.taken < kMaxHits);
}

bool drop_hit(const HitCount& count) {
  const int there = count.in_batches ? PointsRequested : count.taken;
  if (there <= 0 || ClearLastHit() != 0) return false;
  if (PointsRequested > 0) --PointsRequested;
  return true;
}

}  // namespace qt7
