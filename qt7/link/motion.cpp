#include "qt7/link/motion.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <string>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/upcalls.h"
#include "qt7/ipc/coordinate_frames.h"
#include "qt7/ipc/status_segment.h"
#include "qt7/link/command_line.h"
#include "qt7/link/controller.h"
#include "qt7/link/link_state.h"
#include "qt7/link/startup.h"
#include "qt7/link/wait.h"
#include "qt7/link/wrist_table.h"

namespace qt7 {
namespace {

constexpr double kFarthest = 200000;  // mm; a slot keeps ten thousandths in 32 bits
constexpr int kLearnedWristLimit_s = 15;

bool has_table() { return CanDoDCC('T') == 0; }
bool has_wrist() { return CanDoDCC('W') == 0; }

// ",W,I,J,K": the controller wants the direction from the surface to the probe.
std::string probing_tail() {
  const double away[] = {-vtalk.ijk[0], -vtalk.ijk[1], -vtalk.ijk[2]};
  return (has_table() ? "," : ",0.0,") + number_list(away);
}

int queue_probing(const char* word, const double target[3]) {
  if (const int error = vareladdnode(kProbe, kStartLine, word)) return error;
  if (const int error = addxyz(target, false)) return error;
  return vareladdnode(kProbe, kAppendAndQueue, probing_tail());
}

int table_direction(double from, double to) {
  if (vtalk.tabmode == 1) return 1;
  if (vtalk.tabmode == 2) return -1;
  const int shorter = ufxpostravelisless(from, to) ? 1 : -1;
  return in_dead_zone(shorter, from, to) ? -shorter : shorter;
}

int compensated_center(double center[3], double target[3]) {
  to_machine(link_state.center, center);
  const int error = good_move(center, center);
  const int other = good_move(link_state.writemach, target);
  return error ? error : other;
}

// The axes stay over the same place of the table while it turns.
void turn_target_with_table() {
  double* target = link_state.writemach;
  double place[3];
  uncorrectmachine(target, place);
  a_raw2trans(true, cv()->table_alignment, cv()->table_matrix, place);
  update_table_matrix();
  to_machine(place, target);
}

int prepare_table(double& angle) {
  const double from = link_state.commanded_table, to = ufxmakepos(vtalk.W);
  if (const int error = upxabstabmove(from, table_direction(from, to), to)) return error;
  angle = ufxmakepos(vtalk.W);
  if (angle != from && cv()->table_alignment.state == 1) turn_target_with_table();
  cv()->table_angle = vtalk.W;
  return 0;
}

// The probe is off while the head turns, and comes back on every way out.
int move_all(const double target[3], bool turns, double table_angle, int32_t probe) {
  const bool wrist = has_wrist();
  if (wrist) {
    vtalk.probetype = 0;
    if (const int error = probetype(false)) return error;
    if (const int error = send_line(kSetting, "ENABLE MOVALL")) return error;
  }
  if (const int error = vareladdnode(kMoveAll, kStartLine, "MOVABS")) return error;
  if (const int error = addxyz(target, true)) return error;
  if (has_table()) vtalk.W = cv()->table_angle = link_state.commanded_table = table_angle;
  const double* angles = cv()->tip.data.wrist;
  std::string tail;
  if (wrist && turns) tail = (has_table() ? "," : ",0.0,") + number_list({angles[0], angles[1]}, 2);
  if (const int error = vareladdnode(kMoveAll, kAppendAndQueue, tail)) return error;
  if (!wrist) return 0;
  if (const int error = send_line(kSetting, "DISABLE MOVALL")) return error;
  std::copy_n(angles, 2, vtalk.AB);
  if (turns)
    if (const int error = wait_for_head()) return error;
  vtalk.probetype = probe;
  if (const int error = probetype(false)) return error;
  return nosmash();
}

}  // namespace

int good_move(const double point[3], double corrected[3]) {
  for (int i = 0; i < 3; ++i)
    if (!(std::abs(point[i]) <= kFarthest)) return kErrBadRequest;
  const double asked[] = {point[0], point[1], point[2]};
  const int error = upcalls().dovolcomp(asked, cv()->table_angle, cv()->tip.data.xyz, 1, corrected);
  if (error) lprintf(0, "good_move: dovolcomp error %d\n", error);
  return error;
}

void to_machine(const double point[3], double machine[3]) {
  double raw[] = {point[0], point[1], point[2]};
  a_trans2raw(true, cv()->table_alignment, cv()->table_matrix, raw);
  correctmachine(raw, machine);
}

int wait_for_head() { return learning() ? movwaittimed(kLearnedWristLimit_s) : movwait(); }

int driver(MoveKind kind) {
  if (kind == kMeasuring && link_state.contact_pause_ms > 0) {
    if (const int error = movwait()) return error;
    if (!without_controller())
      std::this_thread::sleep_for(std::chrono::milliseconds(link_state.contact_pause_ms));
  }
  double target[3];
  if (const int error = good_move(link_state.writemach, target)) return error;
  if (const int error = valauto()) return error;
  int error;
  if (kind == kMeasuring) {
    error = queue_probing(vtalk.retmode == 2 ? "PROBENR" : "PROBE", target);
  } else {
    const CommandTag tag = vtalk.retracted ? kMoveWithoutRetract : kMove;
    vtalk.retracted = 0;
    error = vareladdnode(tag, kStartLine, "MOVABS");
    if (!error) error = addxyz(target, false);
    if (!error) error = vareladdnode(tag, kAppendAndQueue, "");
    if (!error && !link_state.flying) error = send_line(kReportPosition, "GETPOS");
  }
  NeedMoveCenter(true);
  return error;
}

int cirdriver() {
  std::array<double, 3> center;
  double target[3];
  if (const int error = compensated_center(center.data(), target)) return error;
  if (link_state.center_needed || center != link_state.sent_center) {
    if (const int error = send_line(kMoveCentre, "MOVCTR " + number_list(center.data())))
      return error;
    link_state.center_needed = false;
    link_state.sent_center = center;
  }
  const bool long_way = CircLongDriver;
  CircLongDriver = 0;
  return queue_probing(long_way ? "PROBECB" : "PROBECA", target);
}

void SaveMoveCenter(const double center[3]) { std::copy_n(center, 3, link_state.center); }

int rotate() {
  enum { kRelative = 3 };
  int mode = kManualMode;
  if (const int error = GetValMode(mode)) return error;
  if (mode == kManualMode) {
    if (const int error = valauto()) return error;
    to_machine(link_state.readmach, link_state.writemach);
  }
  const double from = link_state.commanded_table;
  double to = ufxmakepos(vtalk.W);
  int direction;
  if (vtalk.tabmode == kRelative) {
    direction = vtalk.W < 0 ? -1 : 1;
    to = from + vtalk.W;
  } else {
    direction = table_direction(from, to);
  }
  if (const int error = upxabstabmove(from, direction, to)) return error;
  cv()->table_angle = vtalk.W;
  int error = vareladdnode(kTurnTable, kStartLine, "MOVABS");
  if (!error) error = addxyz(link_state.writemach, true);
  if (!error) error = vareladdnode(kTurnTable, kAppendAndQueue, "");
  vtalk.W = ufxmakepos(vtalk.W);
  // A table that wasn't sent anywhere stands where it stood.
  cv()->table_angle = link_state.commanded_table = error ? from : vtalk.W;
  update_table_matrix();
  NeedMoveCenter(true);
  return error;
}

int alldrive() {
  const int32_t probe = vtalk.probetype;
  double wanted[3], target[3], wrist_before[] = {0, 0};
  std::copy_n(link_state.writemach, 3, wanted);
  if (const int error = valauto()) return error;
  std::copy_n(wanted, 3, link_state.writemach);
  double table_angle = link_state.commanded_table;
  if (has_table())
    if (const int error = prepare_table(table_angle)) return error;
  int error = good_move(link_state.writemach, target);
  if (!error && has_wrist()) {
    std::copy_n(cv()->tip.data.wrist, 2, wrist_before);
    error = fix_wrist();
  }
  if (error) {
    std::copy_n(wrist_before, 2, vtalk.AB);
    return error;
  }
  error = move_all(target, wrist_check(), table_angle, probe);
  NeedMoveCenter(true);
  if (!error) return 0;
  vtalk.AB[0] = vtalk.AB[1] = -1;
  if (vtalk.probetype != probe) {
    vtalk.probetype = probe;
    if (probetype(true)) lprintf(trace::kVmodule, "the probe stays off\n");
  }
  return error;
}

int fplretract() {
  double corrected[3];
  correctmachine(link_state.retractp, link_state.writemach);
  return good_move(link_state.writemach, corrected);
}

}  // namespace qt7
