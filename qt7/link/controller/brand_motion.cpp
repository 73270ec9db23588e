#include "qt7/link/controller/brand_motion.h"

#include <algorithm>
#include <string>
#include <utility>

#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/command_line.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/motion.h"
#include "qt7/link/controller/wait.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7::brand {
namespace {

// What follows the axes needs a W before it, also on a machine without a table.
std::string behind_axes() { return CanDoDCC('T') == 0 ? "," : ",0.0,"; }

int queue_axes(CommandTag tag, const char* word, const Vec3& corrected, bool status_angle,
               const std::string& tail = "") {
  if (const int error = vareladdnode(tag, kStartLine, word)) return error;
  if (const int error = addxyz(corrected.v, status_angle)) return error;
  return vareladdnode(tag, kAppendAndQueue, tail);
}

// The controller wants the direction from the surface to the probe.
int queue_probing(const char* word, const Vec3& corrected) {
  const Vec3 away = -direction_to_machine(vtalk.ijk);
  return queue_axes(kProbe, word, corrected, false, behind_axes() + number_list(away.v));
}

int queue_positioning(const Vec3& corrected) {
  const CommandTag tag = std::exchange(vtalk.retracted, 0) ? kMoveWithoutRetract : kMove;
  if (const int error = queue_axes(tag, "MOVABS", corrected, false)) return error;
  return link_state.flying ? 0 : send_line(kReportPosition, "GETPOS");
}

// Touches a point that is approached on a circle.
int cirdriver(const Vec3& machine) {
  const bool long_way = std::exchange(CircLongDriver, 0);
  Vec3 middle, corrected;
  if (const int error = compensate(to_machine(link_state.center), middle)) return error;
  if (const int error = good_move(machine, corrected)) return error;
  const auto center = std::to_array(middle.v);
  if (link_state.center_needed || center != link_state.sent_center) {
    if (const int error = send_line(kMoveCentre, "MOVCTR " + number_list(middle.v))) return error;
    link_state.center_needed = false;
    link_state.sent_center = center;
  }
  if (const int error = queue_probing(long_way ? "PROBECB" : "PROBECA", corrected)) return error;
  machine.copy_to(link_state.writemach);
  link_state.stopped_short = true;
  return 0;
}

// Only booked: the probing line retracts by itself, and by its own distance.
int fplretract(const Vec3& machine) {
  machine.copy_to(link_state.writemach);
  Vec3 corrected;
  return good_move(machine, corrected);
}

}  // namespace

int driver(MoveKind kind, const Vec3& machine) {
  if (kind == kMeasuring)
    if (const int error = pause_before_contact()) return error;
  Vec3 corrected;
  if (const int error = good_move(machine, corrected)) return error;
  if (const int error = valauto()) return error;
  NeedMoveCenter(true);
  const int error = kind == kMeasuring
                        ? queue_probing(vtalk.retmode == 2 ? "PROBENR" : "PROBE", corrected)
                        : queue_positioning(corrected);
  if (error) return error;
  machine.copy_to(link_state.writemach);
  link_state.stopped_short = kind == kMeasuring;
  return 0;
}

int first_approach() {
  if (!link_state.flying)
    if (const int error = send_line(kReportPosition, "GETPOS")) return error;
  if (const int action = the_station().CheckForAction("FpxValTalk")) return action;
  if (const int error = start_move()) return error;
  if (without_controller())
    if (const int stop = the_cad_model().FlyingProbe(vtalk.xyz, true, true)) return stop;
  to_machine(vtalk.xyz).copy_to(link_state.writemach);
  return 0;
}

void SaveMoveCenter(const double center[3]) { std::copy_n(center, 3, link_state.center); }

int measuring_move(bool on_circle) {
  if (const int action = the_station().CheckForAction("FpxValTalk-MEASMOVE")) return action;
  if (without_controller())
    if (const int error = PutOfflinePoint("CCMEASMOVE")) return error;
  if (const int error = start_move()) return error;
  // The position isn't read, or each touch would wait for the one before it.
  const Vec3 point = vtalk.xyz, direction = vtalk.ijk;
  const Vec3 end = to_machine(point + vtalk.prbdia / 2 * direction);
  const Vec3 back = vtalk.retmode == 2 ? Vec3(vtalk.nextpre) : point - vtalk.retract * direction;
  if (const int error = on_circle ? cirdriver(end) : driver(kMeasuring, end)) return error;
  if (!vtalk.noretract) return fplretract(to_machine(back));
  lprintf(trace::kVmodule, "NO RETRACT\n");
  vtalk.retracted = 1;
  return 0;
}

int queue_table_move(const Vec3& corrected) {
  NeedMoveCenter(true);
  return queue_axes(kTurnTable, "MOVABS", corrected, true);
}

int queue_combined_move(const Vec3& corrected, bool wrist_turns) {
  NeedMoveCenter(true);
  const bool wrist = CanDoDCC('W') == 0;
  if (wrist) {
    link_state.moved_all = true;
    if (const int error = send_line(kSetting, "ENABLE MOVALL")) return error;
  }
  const double* angles = cv()->tip.data.wrist;
  const std::string tail =
      wrist_turns ? behind_axes() + number_list({angles[0], angles[1]}, 2) : "";
  if (const int error = queue_axes(kMoveAll, "MOVABS", corrected, true, tail)) return error;
  return wrist ? send_line(kSetting, "DISABLE MOVALL") : 0;
}

}  // namespace qt7::brand
