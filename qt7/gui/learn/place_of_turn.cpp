#include "qt7/gui/learn/place_of_turn.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/place_in_run.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/measure/machine_state.h"

namespace qt7 {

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
  const auto& place = place_behind(buf_current()).scales;
  if (place && length(*place - scales_) <= kSamePlace_mm) return kOk;
  pcd move;
  if (const int bad = to_pcd(move, ValuesFrom::kMeasured, cmd::kMove, op::kMoveProbe, probe_))
    return bad;
  if (const int bad = buf_insert(move, state)) return bad;
  note_place_in_run(scales_);
  return kOk;
}

}  // namespace qt7
