#include "qt7/gui/learn/ways/way_here.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/learn/ways/way_by_hand.h"
#include "qt7/gui/learn/ways/ways_between_touches.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

constexpr double kSamePlace_mm = 1;

// A touch or move that failed leaves the probe at a wall. Who tries again there does so from where
// it began, as a run will.
struct {
  Vec3 began;                      // on the scales
  int64_t when = -1, stopped = 0;  // it began, as way_by_hand counts
  bool was_shown = false;
} failed;

// The machine tells a little later where it has stopped; after that it's the operator who drives.
bool is_where_it_failed() {
  constexpr double kNear_mm = 10;
  const std::vector<Vec3> since = way_by_hand(failed.stopped, moment_of_hand());
  return failed.when >= 0 && std::ssize(since) == moment_of_hand() - failed.stopped &&
         std::ranges::all_of(
             since, [&](const Vec3& place) { return length(place - since.front()) < kNear_mm; });
}

// The next run, or turn of a loop, begins where the last one has ended.
bool is_border(const pcd& p) {
  return p.minor == op::kEndofProgram || p.minor == op::kLoopStart || p.minor == op::kLoopEnd;
}

// Not a touch.
bool moves_from_here(const pcd& p) {
  constexpr uint8_t kMoves = option_bit::kMoves | option_bit::kMovesScanning;
  return p.minor == op::kMoveProbe || is_border(p) || measures_by_itself(p) || calls_program(p) ||
         (p.type & kAcquires) || ((p.servo & kMoves) && p.minor != op::kMeasure);
}

int insert_move(int32_t code, const LearnedValues& values, int32_t state, uint32_t extra) {
  pcd move;
  const int bad = to_pcd(move, ValuesFrom::kMeasured, cmd::kMove, code, values);
  return bad ? bad : buf_insert(move, state, extra);
}

}  // namespace

WayHere::WayHere(const pcd& p, bool is_followed) {
  const bool turns = turns_in_place(p);
  if (!(turns || moves_from_here(p)) || without_controller() || CanDoDCC('X') != 0 || WriteManual())
    return;
  counts_ = true;
  const Vec3 scales = scales_now();
  const bool again = !turns && is_where_it_failed();
  when_ = again ? failed.when : moment_of_hand();
  scales_ = again ? failed.began : scales;
  was_shown_ = again ? failed.was_shown : (p.type & kAutomaticElement) && PointsRequested > 0;
  PlaceInRun start = place_behind(buf_current());
  if (was_shown_ && !again) go_back_to_first_touch(start);
  ball_ = ball_now() - (scales - scales_);
  has_not_run_ = start.has_not_run();
  const uint8_t first_turns = turns ? fields_of(p).flags & ~start.turned : 0;
  turns_first_ = ((first_turns & option_bit::kTurnsWrist) && CanDoDCC('W') == 0) ||
                 ((first_turns & option_bit::kTurnsTable) && CanDoDCC('T') == 0);
  const bool goes_first =
      measures_by_itself(p) || (p.type & kAcquires) || turns || !start.hits.empty();
  FirstMoves first;
  if (!start.scales && !has_not_run_ && !is_border(p) && goes_first)
    first = begin_above(start, when_);
  lift_ = first.lift;
  wrist_[0] = cv()->counter_a;
  wrist_[1] = cv()->counter_b;
  table_ = cv()->table_angle;
  const bool beside_feature = start.scales && !start.hits.empty();
  if (start.scales) out_ = way_out(start, ball_, when_, turns || p.major == cmd::kMove);
  if (first.above && out_) out_->insert(out_->begin(), *first.above);
  if (has_not_run_ && p.major != cmd::kMove) out_.reset();
  const bool is_lifted = start.scales && scales_[2] > (*start.scales)[2] + vtalk.retract;
  const bool leaves_at_end =
      (beside_feature || is_lifted) && out_ && next_move_behind_insertion().empty();
  if (is_border(p) && !is_followed && !leaves_at_end) {
    counts_ = false;
    out_.emplace();
  }
  from_plan_ = start.only_planned && !turns;
  if (from_plan_ && !out_) out_.emplace();
  const double away = start.scales ? length(*start.scales - scales_) : D_EP12;
  const bool is_distance = p.minor == op::kMoveRelative && start.scales && !beside_feature;
  went_away_ = turns || is_distance || is_followed
                   ? away > kSamePlace_mm || (turns && lift_)
                   : start.scales && !was_shown_ && !from_plan_ &&
                         away > vtalk.retract + kSamePlace_mm && !is_beside_last_touch(scales_);
}

// Since then the probe has been at the walls that the machine was shown.
void WayHere::go_back_to_first_touch(const PlaceInRun& start) {
  const Vec3 touched = Vec3(GetPointAddr()->xyz) - offset_in_force(cv()->tip.data.xyz);
  const std::vector<Vec3> way = way_by_hand(start.when, when_);
  const auto there = std::ranges::find_if(
      way, [&](const Vec3& place) { return length(place - touched) <= kSamePlace_mm; });
  if (there == way.end() || (there == way.begin() && !start.scales)) return;
  scales_ = there == way.begin() ? *start.scales : there[-1];
  when_ = start.when + (there - way.begin());
}

void WayHere::note_failure(const pcd& p) const {
  if (counts_ && p.minor != op::kMoveRelative)
    failed = {scales_, when_, moment_of_hand(), was_shown_};
}

bool WayHere::may_be_learned() const {
  constexpr int kStraightText = 1637, kTakeItBackText = 1638, kLearnMovesText = 1731;
  const int way_out = has_not_run_ ? kLearnMovesText : kTakeItBackText;
  return out_ || the_operator().MsgeConfirm("MOVES", GetTextPtr(kText20, kStraightText) + "\n\n" +
                                                         GetTextPtr(kText20, way_out));
}

bool WayHere::has_turned() const {
  constexpr double kSameAngle_deg = 1;
  const auto same_angle = [](double a, double b) { return std::abs(a - b) < kSameAngle_deg; };
  const bool wrist_turned =
      CanDoDCC('W') == 0 && !std::equal(wrist_, wrist_ + 2, cv()->tip.data.wrist, same_angle);
  return wrist_turned || table_ != cv()->table_angle;
}

int WayHere::learn_move(const Vec3& ball, int32_t state, uint32_t extra) const {
  if (const int bad = insert_move(op::kMoveProbe, place_of_move(ball), state, extra)) return bad;
  note_place_in_run(ball - (ball_ - scales_));
  return kOk;
}

std::vector<Vec3> WayHere::places() const {
  std::vector<Vec3> way;
  if (counts_ && out_) way = *out_;
  if (counts_ && went_away_) way.push_back(ball_);
  return way;
}

int WayHere::learn(const pcd& p, int32_t state) const {
  if (counts_) failed.when = -1;
  const bool turns = turns_in_place(p);
  if (!counts_ || (turns && !(went_away_ && (turns_first_ || has_turned())))) return kOk;
  const bool leads_here = p.major == cmd::kMove && length(scales_now() - scales_) <= kSamePlace_mm;
  if (from_plan_ && p.major == cmd::kMove && !leads_here) return kOk;
  if (lift_)
    if (const int bad =
            insert_move(op::kMoveRelative, distance_of_move(*lift_), state, kBufWayHere))
      return bad;
  for (const Vec3& corner : out_.value_or(std::vector<Vec3>()))
    if (!((leads_here || turns) && length(corner - ball_) <= kSamePlace_mm))
      if (const int bad = learn_move(corner, state, kBufWayHere)) return bad;
  if (!went_away_ || (!turns && leads_here)) return kOk;
  return learn_move(ball_, state, turns ? 0u : +kBufWayHere);
}

}  // namespace qt7
