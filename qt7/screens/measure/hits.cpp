#include "qt7/screens/measure/hits.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/learn/ways/way_by_hand.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/machine_state.h"
#include "qt7/screens/common/state_confirmation.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/measure/work_area.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

struct CountedHits {
  int first_slot = 0;
  std::vector<SetPoint> hits;
} counted;

int first_slot() { return std::max(GetCurrentSlotIndexPB(), 0); }
const SetPoint& buffered_hit(int number) {
  return GetPointAddr()[(first_slot() + number) % kMaxHits];
}
bool has_uncounted() { return NumberToBeReadPB() > PointsRequested; }
int all_hits() { return PointsRequested + PointsInFile; }

void drop_uncounted() {
  while (has_uncounted() && ClearLastHit() == kOk) {
  }
}

LearnedValues position() { return {{}, {new_counter(), new_counter() + 6}}; }

LearnedValues touched_position() {
  const std::array<double, 9> place = place_of_touch(PointsRequested);
  return {{}, {place.begin(), place.begin() + 6}};
}

int learn_manual_hit(LearnAction action) {
  pcd Dt;
  return do_pcd(Dt, action, Interpret::kNothing, cmd::kManual, op::kManualHits);
}

// After an error, what was counted since then has no command.
int settle(int hits_before, int error) {
  if (!error) return kOk;
  PointsRequested = std::max(PointsRequested - (all_hits() - hits_before), 0);
  drop_uncounted();
  (void)show_work_area_hits();
  return is_warning(error) ? error : show_error(error);  // a warning has been shown
}

bool was_overwritten() {
  return NumberToBeReadPB() == kMaxHits && first_slot() != counted.first_slot;
}

void put_counted_back() {
  (void)ResetPB();
  for (const SetPoint& hit : counted.hits) (void)PutPoint(hit);
  counted.first_slot = 0;
}

}  // namespace

std::array<double, 9> place_of_touch(int number) {
  std::array<double, 9> place;
  std::copy_n(new_counter(), place.size(), place.begin());
  if (number < 0 || number >= NumberToBeReadPB()) return place;
  const SetPoint& hit = buffered_hit(number);
  a_mach2part(hit.xyz, true, cv()->part_alignment, &place[0]);
  a_mach2part(hit.ijk, false, cv()->part_alignment, &place[3]);
  for (int i = 0; i < 3 && cv()->inch; ++i) place[i] /= kMmPerInch;
  return place;
}

int learn_position_hit(LearnAction action) {
  const bool is_touch = action.screen == OnScreen::kUpdate;
  const int before = all_hits();
  pcd Dt;
  return settle(before, do_pcd(Dt, action, Interpret::kNothing, cmd::kMeasure, op::kMeasure,
                               is_touch ? touched_position() : position()));
}

void meas_hit() {
  const int before = all_hits();
  if (!WriteManual())
    learn_position_hit({ValuesFrom::kMeasured, InBuffer::kInsert, OnScreen::kTakePosition});
  else if (learn_position_hit(
               {ValuesFrom::kMeasured, InBuffer::kNothing, OnScreen::kTakePosition}) == kOk)
    settle(before, learn_manual_hit({ValuesFrom::kMeasured, InBuffer::kInsert}));
}

void meas_measresp() {
  const int before = all_hits();
  WriteManual() ? settle(before, learn_manual_hit(kLearnMeasured))
                : learn_position_hit(kLearnMeasured);
}

int learn_move_here() {
  pcd Dt;
  return do_pcd(Dt, kLearnMeasured, Interpret::kNothing, cmd::kMove, op::kMoveProbe, position());
}

void meas_printresp() {
  if (WriteManual()) return;
  if (const int error = learn_move_here()) show_error(error);
}

void meas_clear() {
  state_entry({.text = "CLEAR LAST HIT",
               .mark = kBufPoint,
               .callback =
                   [](std::string_view answer) {
                     if (const int error = answer == "esc" ? kOk : buf_del(kBufPoint))
                       show_error(error);
                     meas_resume();
                   },
               .mode = kAskWhenChanged});
}

void count_touches(void (*count)()) {
  if (was_overwritten()) {
    put_counted_back();
    show_error(kErrTooManyHits);
  }
  while (has_uncounted()) {
    const int before = PointsRequested, waiting = NumberToBeReadPB();
    const SetPoint hit = buffered_hit(before);
    const MbNode* const last = buf_current();
    watch_touch(Vec3(hit.xyz) - offset_in_force(cv()->tip.data.xyz));
    count();
    if (buf_current() != last && !WriteManual()) note_touch_in_run(hit);
    if (PointsRequested == before && NumberToBeReadPB() >= waiting) drop_uncounted();
  }
}

bool has_new_touches() { return has_uncounted() || was_overwritten(); }

void remember_hits() {
  counted.first_slot = first_slot();
  counted.hits.resize(std::clamp(std::min(PointsRequested, NumberToBeReadPB()), 0, kMaxHits));
  for (std::size_t i = 0; i < counted.hits.size(); ++i)
    counted.hits[i] = GetPointAddr()[(counted.first_slot + i) % kMaxHits];
}

}  // namespace qt7
