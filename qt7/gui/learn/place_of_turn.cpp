#include "qt7/gui/learn/place_of_turn.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_offset.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/link/controller.h"
#include "qt7/measure/machine_state.h"

namespace qt7 {
namespace {

std::optional<Vec3> place_in_run;  // on the scales; none: the operator alone knows

Vec3 scales_now() { return Vec3(cv()->counter_xyz) - offset_in_force(cv()->tip.data.xyz); }

bool turns_in_place(const pcd& p) {
  constexpr uint8_t kTurns = option_bit::kTurnsWrist | option_bit::kTurnsTable;
  const uint8_t flags = fields_of(p).flags;
  return (flags & kTurns) && !(flags & option_bit::kMoves);
}

}  // namespace

PlaceOfTurn::PlaceOfTurn(const pcd& p) : scales_(scales_now()), table_(cv()->table_angle) {
  if (!turns_in_place(p)) return;
  std::array<double, 9> position;
  GetCounters(position.data());
  probe_.numbers.assign(position.begin(), position.end());
  wrist_[0] = cv()->counter_a;
  wrist_[1] = cv()->counter_b;
}

int PlaceOfTurn::learn(const pcd& p, int32_t state) const {
  constexpr double kSamePlace_mm = 1;
  if (without_controller() || CanDoDCC('X') != 0 || WriteManual() || !turns_in_place(p)) return kOk;
  constexpr double kSameAngle_deg = 1;
  const auto same_angle = [](double a, double b) { return std::abs(a - b) < kSameAngle_deg; };
  const bool wrist_turned =
      CanDoDCC('W') == 0 && !std::equal(wrist_, wrist_ + 2, cv()->tip.data.wrist, same_angle);
  if (!wrist_turned && table_ == cv()->table_angle) return kOk;
  if (place_in_run && length(*place_in_run - scales_) <= kSamePlace_mm) return kOk;
  pcd move;
  if (const int bad = to_pcd(move, ValuesFrom::kMeasured, cmd::kMove, op::kMoveProbe, probe_))
    return bad;
  if (const int bad = buf_insert(move, state)) return bad;
  place_in_run = scales_;
  return kOk;
}

void note_place_in_run(const pcd& p, bool moved) {
  if (turns_in_place(p)) return;
  if (moved || p.minor == op::kMoveProbe)
    place_in_run = scales_now();
  else if ((p.type & kPointRecord) || p.major == cmd::kMove)
    place_in_run.reset();
}

void forget_place_in_run() { place_in_run.reset(); }

}  // namespace qt7
