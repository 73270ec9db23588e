#include "qt7/ownlink/moves.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/motion.h"
#include "qt7/link/controller/wait.h"
#include "qt7/ownlink/arc_centre.h"
#include "qt7/ownlink/node.h"
#include "qt7/ownlink/profiles.h"

namespace qt7::own {
namespace {

void trace_point(const char* label, const Vec3& point) {
  lprintf(trace::kVmodule, "%s %lf %lf %lf\n", label, point[0], point[1], point[2]);
}

void DumpMoveAll(const char* label, const Vec3& corrected) {
  const double *wrist = cv()->tip.data.wrist, *from = link_state.writemach;
  lprintf(0, "DumpMoveAll(%s)\n", label);
  lprintf(0, " vtalk.xyz    = %lf %lf %lf\n", vtalk.xyz[0], vtalk.xyz[1], vtalk.xyz[2]);
  lprintf(0, " wrist A&B    = %lf %lf\n", wrist[0], wrist[1]);
  lprintf(0, " vtalk.W&D    = %lf %d\n", vtalk.W, vtalk.tabmode);
  lprintf(0, " writemach    = %lf %lf %lf\n", from[0], from[1], from[2]);
  lprintf(0, " truemachine  = %lf %lf %lf\n", corrected[0], corrected[1], corrected[2]);
}

enum MoveKind { kPositioning, kTouching };

struct Target {
  Vec3 machine, corrected;
};

int aim(const Vec3& machine, Target& target) {
  target.machine = machine;
  return good_move(machine, target.corrected);
}

// A move to the place last sent queues nothing.
int queue_move(int id, Profile profile, const Vec3& corrected, Fields tail = {}) {
  Node node(id, {{'G', register_id(profile)}});
  if (const int error = node.addxyz(corrected, id == kTurnTable)) return error;
  node.add(tail);
  return node.moves() ? node.queue() : 0;
}

int move_straight(int id, Profile profile, const Target& target) {
  if (const int error = valauto()) return error;
  if (const int error = queue_move(id, profile, target.corrected)) return error;
  target.machine.copy_to(link_state.writemach);
  link_state.stopped_short = id == kProbe;
  return 0;
}

int driver(MoveKind kind, const Target& target) {
  trace_point("driver     : writemach", target.machine);
  if (kind == kTouching) {
    if (const int error = pause_before_contact()) return error;
    return move_straight(kProbe, kTouchProfile, target);
  }
  // The probe may still rest on the part.
  const int error = vtalk.retracted ? move_straight(kRetract, kRetractProfile, target)
                                    : move_straight(kMove, kMoveProfile, target);
  if (!error) vtalk.retracted = 0;
  return error;
}

int fplretract(const Target& target) {
  trace_point("retract    : retractp ", target.machine);
  return move_straight(kRetract, kRetractProfile, target);
}

int cirdriver(const Vec3& target, const Vec3& middle, bool long_way) {
  const Vec3 machine = to_machine(target);
  Vec3 start, centre, end;
  if (const int error = compensate(to_machine(link_state.readmach), start)) return error;
  if (const int error = compensate(to_machine(middle), centre)) return error;
  if (const int error = good_move(machine, end)) return error;
  if (const int error = adjust_center(start, end, cv()->axis_scale, centre)) return error;
  trace_point("cirdriverVC: writemach", end);
  trace_point("cirdriverVC: center   ", centre);
  int32_t counts[3];
  for (int i = 0; i < 3; ++i)
    if (!to_counts(centre[i], cv()->axis_scale[i], counts[i])) return kErrBadRequest;
  if (const int error = queue_move(kArc, long_way ? kLongArcProfile : kArcProfile, end,
                                   {{'I', counts[0]}, {'J', counts[1]}, {'K', counts[2]}}))
    return error;
  machine.copy_to(link_state.writemach);
  return 0;
}

void add_wrist_angles(Node& node) {
  const double* angles = cv()->tip.data.wrist;
  node.add(
      {{'u', static_cast<int32_t>(angles[0] * 10)}, {'v', static_cast<int32_t>(angles[1] * 10)}});
}

}  // namespace

int check_limits(const Vec3& corrected) {
  constexpr int kBeyond[] = {kErrBeyondX, kErrBeyondY, kErrBeyondZ};
  if (without_controller()) return 0;
  for (int i = 2; i >= 0; --i)
    if (corrected[i] > state.axesdata.upper[i] || corrected[i] < state.axesdata.lower[i])
      return kBeyond[i];
  return 0;
}

int move_to(const Vec3& machine) {
  Target target;
  const int error = aim(machine, target);
  return error ? error : driver(kPositioning, target);
}

int circular_move() {
  const bool long_way = std::exchange(CircLongDriver, 0);
  if (const int error = start_move()) return error;
  if (const int error = valread()) return error;
  return cirdriver(vtalk.xyz, vtalk.center, long_way);
}

int measuring_move() {
  if (const int action = the_station().CheckForAction("FpxValTalk-MEASMOVE")) return action;
  if (without_controller()) return PutOfflinePoint("CCMEASMOVE");
  if (const int error = start_move()) return error;
  if (const int error = valread()) return error;

  const Vec3 point = vtalk.xyz, direction = vtalk.ijk;
  const Vec3 start = point - vtalk.prehit * direction;
  const Vec3 end = point + vtalk.prehit * vtalk.searchfactor * direction;
  const double near = cv()->tip.data.prbdia * 0.51 + vtalk.prehit;
  const bool is_far = !(length(Vec3(link_state.readmach) - point) <= near);
  // Its place is sent before the touch. On a part that is larger than nominal only what lies behind
  // the beginning of the search is surely clear of the surface.
  const double searched = is_far ? vtalk.prehit : dot(point - Vec3(link_state.readmach), direction);
  const Vec3 back = vtalk.retmode == 2 ? Vec3(vtalk.nextpre)
                                       : point - std::max(vtalk.retract, searched) * direction;
  lprintf(trace::kVmodule, "vtalk.prehit/posthit/retract = %.4lf %.4lf %.4lf\n", vtalk.prehit,
          vtalk.searchfactor, vtalk.retract);
  for (const auto& [label, vector] : {std::pair{"vtalk.ijkvec ", direction},
                                      {"temp         ", point},
                                      {"startp       ", start},
                                      {"endp         ", end},
                                      {"retractp     ", back}})
    trace_point(label, vector);

  // All are checked before the first line goes out: without its retract the probe would stay
  // pressed against the part.
  Target approach, search, retract;
  if (is_far)
    if (const int error = aim(to_machine(start), approach)) return error;
  if (const int error = aim(to_machine(end), search)) return error;
  if (!vtalk.noretract)
    if (const int error = aim(to_machine(back), retract)) return error;

  if (is_far) {
    trace_point("need prehit: startp   ", approach.machine);
    if (const int error = driver(kPositioning, approach)) return error;
  }
  trace_point("measure    : endp     ", search.machine);
  if (const int error = driver(kTouching, search)) return error;
  if (!vtalk.noretract) return fplretract(retract);
  lprintf(trace::kVmodule, "NO RETRACT\n");
  vtalk.retracted = 1;
  return 0;
}

int queue_table_move(const Vec3& corrected) {
  return queue_move(kTurnTable, kTableProfile, corrected);
}

int queue_combined_move(const Vec3& corrected, bool wrist_turns) {
  DumpMoveAll("alldrive(): XYZ ", corrected);
  Node node(kMoveAll, {{'G'}});
  if (const int error = node.addxyz(corrected, true)) return error;
  if (wrist_turns) add_wrist_angles(node);
  const MotionSet& pace = vtalk.motion[CanDoDCC('T') == 0 ? kTableProfile : kMoveProfile];
  add_motion(node, pace.acceleration, pace.speed, kMoveProfile);
  return node.queue();
}

int queue_wrist_move() {
  constexpr int32_t kWristPace = 0x64;
  Node node(kTurnWrist, {{'G'}});
  add_wrist_angles(node);
  add_motion(node, kWristPace, kWristPace, kMoveProfile);
  return node.queue();
}

}  // namespace qt7::own
