#include "qt7/link/controller/motion.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <optional>
#include <thread>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/startup.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/link/move_start.h"

namespace qt7 {
namespace {

constexpr double kFarthest = 200000;  // mm; a slot keeps ten thousandths in 32 bits
constexpr int kLearnedWristLimit_s = 15;
constexpr int kRelative = 3;  // vtalk.tabmode: by an angle

bool has_table() { return CanDoDCC('T') == 0; }
bool has_wrist() { return CanDoDCC('W') == 0; }

int table_direction(double from, double to) {
  if (vtalk.tabmode == 1) return 1;
  if (vtalk.tabmode == 2) return -1;
  const int shorter = ufxpostravelisless(from, to) ? 1 : -1;
  return in_dead_zone(shorter, from, to) ? -shorter : shorter;
}

// However a move ends, the status segment shows the table where it was last sent.
class TableAsCommanded {
 public:
  TableAsCommanded() = default;
  TableAsCommanded(const TableAsCommanded&) = delete;
  ~TableAsCommanded() {
    if (!has_table()) return;
    cv()->table_angle = link_state.commanded_table;
    update_table_matrix();
  }
};

// Leaves the unwound target in vtalk.W and in the status segment.
int aim_table() {
  if (!std::isfinite(vtalk.W)) return kErrBadRequest;
  const bool relative = vtalk.tabmode == kRelative;
  const double from = link_state.commanded_table;
  const bool returns = interrupted_start.returns && interrupted_start.table;
  if (relative) {
    move_start.table = std::exchange(interrupted_start.table, std::nullopt).value_or(from);
    move_start.returns = returns;
    machine_stood.table = from;
  }
  const double to = relative ? *move_start.table + vtalk.W : ufxmakepos(vtalk.W);
  const bool turns_on = relative && !returns;
  const int direction = !turns_on ? table_direction(from, to) : vtalk.W < 0 ? -1 : 1;
  if (const int error = upxabstabmove(from, direction, to)) return error;
  update_table_matrix();
  cv()->table_angle = vtalk.W;
  return 0;
}

void book_table() {
  cv()->table_angle = link_state.commanded_table = vtalk.W = ufxmakepos(vtalk.W);
}

// The probe is off while the head turns.
int move_all(const Vec3& target, const Vec3& corrected, int32_t probe) {
  const bool wrist = has_wrist(), turns = wrist_check() && wrist;
  if (wrist) {
    vtalk.probetype = 0;
    if (const int error = probetype(false)) return error;
  }
  if (const int error = protocol().queue_combined_move(corrected, turns)) return error;
  target.copy_to(link_state.writemach);
  if (has_table()) book_table();
  if (!wrist) return 0;
  std::copy_n(cv()->tip.data.wrist, 2, vtalk.AB);
  if (turns)
    if (const int error = wait_for_head()) return error;
  vtalk.probetype = probe;
  if (const int error = probetype(false)) return error;
  return protocol().nosmash();
}

}  // namespace

int compensate(const Vec3& machine, Vec3& corrected) {
  for (int i = 0; i < 3; ++i)
    if (!(std::abs(machine[i]) <= kFarthest)) return kErrBadRequest;
  const Vec3 asked = machine;
  const int error =
      the_station().dovolcomp(asked.v, cv()->table_angle, cv()->tip.data.xyz, 1, corrected.v);
  if (error) lprintf(0, "good_move: dovolcomp error %d\n", error);
  return error;
}

int good_move(const Vec3& machine, Vec3& corrected) {
  if (const int error = compensate(machine, corrected)) return error;
  return protocol().check_limits(corrected);
}

Vec3 to_machine(Vec3 point) {
  a_trans2raw(true, cv()->table_alignment, cv()->table_matrix, point.v);
  correctmachine(point.v, point.v);
  return point;
}

Vec3 direction_to_machine(Vec3 direction) {
  a_trans2raw(false, cv()->table_alignment, cv()->table_matrix, direction.v);
  a_part2mach(direction.v, false, cv()->head_alignment, direction.v);
  return direction;
}

int wait_for_head() { return movwaittimed(has_learn_limits() ? kLearnedWristLimit_s : 0); }

int pause_before_contact() {
  if (link_state.contact_pause_ms <= 0) return 0;
  if (const int error = movwait()) return error;
  if (!without_controller())
    std::this_thread::sleep_for(std::chrono::milliseconds(link_state.contact_pause_ms));
  return 0;
}

int rotate() {
  if (const int error = valauto()) return error;
  const TableAsCommanded afterwards;
  if (const int error = aim_table()) return error;
  Vec3 corrected;
  if (const int error = good_move(link_state.writemach, corrected)) return error;
  if (const int error = protocol().queue_table_move(corrected)) return error;
  book_table();
  return 0;
}

// The controller counts the table into one turn only when a move arrives. Were the angle of the
// halt named after that, the table would turn right round; so it is sent to where it stands first.
int settle_table() {
  const double angle = link_state.commanded_table;
  if (!has_table() || angle == ufxmakepos(angle)) return 0;
  Vec3 corrected;
  if (const int error = compensate(link_state.writemach, corrected)) return error;
  if (const int error = protocol().queue_table_move(corrected)) return error;
  cv()->table_angle = link_state.commanded_table = ufxmakepos(angle);
  return 0;
}

int alldrive() {
  const int32_t probe = vtalk.probetype;
  const Vec3 place = vtalk.xyz;  // on the table, which takes it along
  if (const int error = valauto()) return error;
  // Before the table is aimed: unknown angles are read from the controller, and the table's with
  // them.
  if (has_wrist())
    if (const int error = fix_wrist()) return error;
  const TableAsCommanded afterwards;
  if (has_table())
    if (const int error = aim_table()) return error;
  const Vec3 target = to_machine(place);
  Vec3 corrected;
  if (const int error = good_move(target, corrected)) return error;
  const int error = move_all(target, corrected, probe);
  if (error) forget_wrist(probe);
  return error;
}

}  // namespace qt7
