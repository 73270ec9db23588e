#include "qt7/link/controller/wrist_table.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/motion.h"
#include "qt7/link/controller/startup.h"
#include "qt7/link/controller/wait.h"

namespace qt7 {
namespace {

constexpr double kStep = 7.5, kReachA = 105, kReachB = 180, kTolerance = 0.00005;

double* commanded() { return cv()->tip.data.wrist; }

void set_pair(double pair[2], double a, double b) {
  pair[0] = a;
  pair[1] = b;
}

double start_wrist[2] = {};
double found_wrist[2] = {kAssumedWrist[0], kAssumedWrist[1]};

void trace_wrist(const char* name) {
  const double* now = commanded();
  lprintf(trace::kVmodule, "%s(): StartWrist[] = %lf %lf   NeedWristMove = %d\n", name,
          start_wrist[0], start_wrist[1], now[0] != start_wrist[0] || now[1] != start_wrist[1]);
}

void take_wrist_counters() {
  set_pair(vtalk.AB, cv()->counter_a, cv()->counter_b);
  set_pair(commanded(), cv()->counter_a, cv()->counter_b);
}

// Turns the head while the probe is switched off.
int turn_head() {
  vtalk.probetype = 0;
  if (const int error = probetype(false)) return error;
  if (const int error = protocol().say(Phrase::kTurnWrist)) return error;
  return movwait();
}

}  // namespace

int turnwristoff() { return protocol().say(Phrase::kWristOff); }

int turnwriston(char ability) {
  return CanDoDCC(ability) == 0 ? protocol().say(Phrase::kWristOn) : 0;
}

void forget_wrist(int32_t probe) {
  set_pair(vtalk.AB, -1, -1);
  if (vtalk.probetype == probe) return;
  // Nobody waits for the answer: the machine may be held.
  cv()->tip.data.probetype = static_cast<int16_t>(vtalk.probetype = probe);
  probe_is_owed() = true;
  settings_may_be_lost();
  if (protocol().say(Phrase::kProbeType)) lprintf(trace::kVmodule, "the probe is still off\n");
}

bool wrist_check() {
  if (cv()->wrist_off) {
    lprintf(trace::kVmodule, "wrist_check(): wrist was in error state\n");
    cv()->wrist_off = 0;
    if (turnwriston('W')) lprintf(trace::kVmodule, "the wrist can't be switched on\n");
    set_pair(vtalk.AB, -1, -1);
    return true;
  }
  const double* wanted = commanded();
  return wanted[0] != vtalk.AB[0] || wanted[1] != vtalk.AB[1] || wanted[0] == -1;
}

int fix_wrist() {
  double* angles = commanded();
  if (angles[0] == -1) return manualwrist();
  if (!(angles[0] >= 0 && angles[0] <= kReachA + kTolerance)) return kErrWristA;
  if (!(std::abs(angles[1]) <= kReachB + kTolerance)) return kErrWristB;
  for (int i = 0; i < 2; ++i) angles[i] = std::round(angles[i] / kStep) * kStep;
  return 0;
}

int wristdriver() {
  const std::time_t start = std::time(nullptr);
  const int32_t probe = vtalk.probetype;
  if (const int error = fix_wrist()) return error;
  if (!wrist_check()) return 0;
  if (const int error = valauto()) return error;
  int result = wait_for_head();
  if (result == 0) result = turn_head();
  if (result == 0) {
    vtalk.probetype = probe;
    result = probetype(false);
  }
  if (result == 0) {
    std::copy_n(commanded(), 2, vtalk.AB);
    result = protocol().nosmash();
    NeedMoveCenter(true);
  } else {
    forget_wrist(probe);
  }
  lprintf(trace::kVmodule, "wristdriver: total spent = %d\n",
          static_cast<int>(std::time(nullptr) - start));
  return result;
}

int twistwrist() { return CanDoDCC('W') == 0 ? wristdriver() : 0; }

int turn_if_needed() { return wrist_check() ? twistwrist() : 0; }

int manualwrist() {
  if (const int error = valread()) return error;
  const bool was_unset = commanded()[0] == kUnknownWrist;
  std::copy_n(vtalk.AB, 2, commanded());
  if (was_unset && vtalk.AB[0] != kUnknownWrist) std::copy_n(vtalk.AB, 2, found_wrist);
  return 0;
}

void forget_wrist_position() {
  set_pair(vtalk.AB, kUnknownWrist, kUnknownWrist);
  std::copy_n(kAssumedWrist, 2, found_wrist);
}

// A move puts the angles that it finds in place of unset ones, and nothing has turned.
bool same_wrist(const double a[2], const double b[2]) {
  const auto angle = [](const double wrist[2], int i) {
    return wrist[i] == kUnknownWrist ? found_wrist[i] : wrist[i];
  };
  return angle(a, 0) == angle(b, 0) && angle(a, 1) == angle(b, 1);
}

int SaveStartWrist() {
  const auto unset = [] { return commanded()[0] == kUnknownWrist || vtalk.AB[0] == kUnknownWrist; };
  if (GetMachineInfo('o') == 0) take_wrist_counters();
  if (unset() && CanDoDCC('W') == 0)
    if (const int error = manualwrist()) return error;
  if (unset()) {
    std::copy_n(kAssumedWrist, 2, commanded());
    std::copy_n(kAssumedWrist, 2, vtalk.AB);
  }
  std::copy_n(commanded(), 2, start_wrist);
  trace_wrist("SaveStartWrist");
  return 0;
}

void SaveEndWrist() {
  if (GetMachineInfo('o') == 0) take_wrist_counters();
  trace_wrist("SaveEndWrist");
}

int WristCheck(double& a, double& b) {
  a = vtalk.AB[0];
  b = vtalk.AB[1];
  return 1;
}

double ufxmakepos(double angle) {
  if (!std::isfinite(angle)) return 0;
  double turned = std::fmod(angle, 360);
  if (turned < 0) turned += 360;
  return turned < 360 ? turned : 0;  // just below 0 is rounded up
}

bool ufxpostravelisless(double from, double to) {
  if (to < from) to += 360;
  return to - from < 180;
}

bool in_dead_zone(int direction, double from, double to) {
  const DeadZone zone = protocol().dead_zone();
  if (static_cast<int>(zone.start) == static_cast<int>(zone.end)) return false;
  const double start = ufxmakepos(zone.start), end = ufxmakepos(zone.end);
  if (start < end ? start <= from && from <= end : from >= start || from <= end) return true;
  const auto above = [from](double angle) { return angle < from ? angle + 360 : angle; };
  const auto below = [from](double angle) { return angle > from ? angle - 360 : angle; };
  if (direction > 0) return above(to) - from >= std::min(above(start), above(end)) - from;
  return from - below(to) >= from - std::max(below(start), below(end));
}

int upxabstabmove(double from, int direction, double to) {
  const double target = ufxmakepos(to);
  if (in_dead_zone(direction, ufxmakepos(from), target)) return kErrDeadZone;
  vtalk.W = cv()->table_angle = target;
  while (direction * vtalk.W < direction * from) vtalk.W += direction * 360;
  return 0;
}

}  // namespace qt7
