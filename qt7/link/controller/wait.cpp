#include "qt7/link/controller/wait.h"

#include <sys/msg.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/program.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/processes/doorbell.h"
#include "qt7/ipc/processes/system_sleep.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/motion.h"
#include "qt7/link/server/attach.h"

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;
using std::chrono::seconds;

constexpr int kStartLimit_s = 4, kLearnLimit_s = 60;
constexpr milliseconds kMessageLimit{250};

// Lines that put the machine in order again may follow before anybody asks.
void note_stop() {
  if (!vtalk.stopped_at) vtalk.stopped_at = ring_buffer()->command_in_work;
}

void forget_commands() {
  note_stop();
  ring_buffer()->command_in_work = 0;
}

// The command that failed is not the one that the interpreter is at.
void note_servo_error(int error) {
  const auto data = answer().get<ServoErrorRecord>();
  vtalk.line = data.line;
  SetServoError(error, data.text);
  // The controllers have it only in words.
  if (data.text.view().find("homed") != std::string_view::npos) link_state.homing_in_doubt = true;
  note_stop();
}

// What was queued for the machine is dropped, and nobody knows where its probe stands.
int end_link_error(int jump_error) {
  forget_commands();
  ResetAll();
  PutJumpError(0);
  PutValMode(kManualMode);
  settings_may_be_lost();
  return jump_error > 0 ? protocol().result_of(jump_error) : jump_error;
}

// It follows the error in the segment, and may still be on the way.
bool await_error_message(milliseconds limit) {
  const auto end = Clock::now() + limit;
  for (Doorbell bell(kMeasuringProgram); !without_controller(); bell.wait(kLookForRequests)) {
    while (take_answer() == 1)
      if (answer().code == kAnswerServoError) return true;
    if (Clock::now() >= end) break;
  }
  return false;
}

// While the operator keeps the machine paused, the limit of a wait stands still.
int serve_operator(const char* caller, Clock::time_point& start) {
  const Clock::time_point asked = Clock::now();
  const int action = the_station().CheckForAction(caller);
  start += Clock::now() - asked;
  return action;
}

void note_fly_answer() {
  const int code = answer().code;
  if (code == kAnswerFlyCapable || code == kAnswerNotFlyCapable)
    link_state.can_fly = code == kAnswerFlyCapable;
}

void take_commanded_position() { commanded_place().copy_to(link_state.readmach); }

}  // namespace

Vec3 commanded_place() {
  Vec3 place;
  uncorrectmachine(link_state.writemach, place.v);
  a_raw2trans(true, cv()->table_alignment, cv()->table_matrix, place.v);
  return place;
}

CtlMsg& answer() { return attachment().controller; }

int take_answer() {
  if (GetMsg(answer(), kMeasuringProgram, IPC_NOWAIT) >= 0) return 1;
  return errno == ENOMSG ? 0 : kErrMessagesGone;
}

// The answer is a servo error. The link process reports it in the segment too, where the next
// request would find it once more.
int take_servo_error() {
  int jump_error = 0;
  if (GetJumpError(jump_error) != 0 || jump_error == 0) {
    note_servo_error(kErrServo);
    return kErrServo;
  }
  note_servo_error(jump_error);
  return end_link_error(jump_error);
}

int drop_late_answers() {
  if (without_controller()) return 0;
  if (const int error = CheckCtllinkError()) return error;
  for (int taken; (taken = take_answer()) != 0;) {
    if (taken < 0) return taken;
    note_fly_answer();
    if (answer().code == kAnswerServoError) return take_servo_error();
  }
  return 0;
}

void sendit(ControlCode order, std::string_view text) {
  if (without_controller() || link_is_lost()) return;
  CtlMsg message;
  message.queue = answer().queue;
  message.type = kLinkProcess;
  message.code = order;
  message.text = text;
  message.sender = kMeasuringProgram;
  if (PutMsg(message) == 0) return;
  printf("Message system disappeared!!!\n");
  fflush(stdout);
  the_program().main_exit(-1);
}

void messclear() {
  if (without_controller()) return;
  while (take_answer() == 1) {
  }
}

bool CheckDeath() {
  if (without_controller()) return true;
  while (take_answer() == 1)
    if (answer().code == kAnswerEnded) return true;
  return false;
}

int get_anything(CtlMsg& taken) {
  if (without_controller() || take_answer() != 1) return 0;
  note_fly_answer();
  taken = answer();
  // The link process's own affairs, whose codes are those of errors elsewhere.
  for (const int own : {kAnswerFlyCapable, kAnswerNotFlyCapable, kAnswerPurged, kAnswerEnded})
    if (taken.code == own) return 0;
  return taken.code;
}

int wait_for(int limit_s, int code, std::optional<int> other_code) {
  if (without_controller()) return 0;
  const bool since_hit = limit_s == 0 && !link_state.initialising && has_learn_limits();
  if (limit_s == 0 && link_state.initialising) limit_s = kStartLimit_s;
  if (since_hit) limit_s = kLearnLimit_s;
  Clock::time_point start = Clock::now();
  int hits = NumberToBeReadPB();
  answer().code = -1;
  const int purges = link_state.purges;
  for (Doorbell bell(kMeasuringProgram);; bell.wait(kLookForRequests)) {
    if (const int error = CheckCtllinkError()) return error;
    if (const int action = serve_operator("v1", start)) return action;
    if (link_state.purges != purges) return kErrAborted;  // the question was dropped
    for (int taken; (taken = take_answer()) != 0;) {
      if (taken < 0) {
        lprintf(0, "wait_for() E_NOMESSAGE %d cmd %d\n", code, taken);
        return taken;
      }
      switch (answer().code) {
        case kAnswerServoError:
          return take_servo_error();
        case kAnswerFlyCapable:
        case kAnswerNotFlyCapable:
          note_fly_answer();
          return 0;
      }
      if (answer().code == code || answer().code == other_code) return 0;
    }
    if (link_is_lost()) return lost_link_error();
    if (since_hit && NumberToBeReadPB() != hits) {
      hits = NumberToBeReadPB();
      start = Clock::now();
    }
    if (limit_s && Clock::now() - start >= seconds(limit_s)) {
      lprintf(0, "wait_for() %d sec msgcmd %d E_TIMEOUT %d\n", limit_s, code, kErrTimeOut);
      printf("wait_for() %d %d E_TIMEOUT %d\n", limit_s, code, kErrTimeOut);
      return kErrTimeOut;
    }
  }
}

bool has_learn_limits() { return learning() && servo_kind() == kVarel; }

int32_t command_in_work() {
  return without_controller() ? 0 : vtalk.stopped_at.value_or(ring_buffer()->command_in_work);
}

int movwaittimed(int limit_s) {
  if (const int error = drop_late_answers()) return error;
  if (const int error = protocol().say(Phrase::kAwaitEndOfMove)) return error;
  return wait_for(limit_s, kAnswerMoveEnded);
}

int movwait() { return movwaittimed(0); }

int take_link_error() {
  if (link_state.taking_error) return 0;
  watch_link();
  int jump_error = 0;
  if (const int error = GetJumpError(jump_error)) return error;
  if (jump_error == 0) return 0;
  link_state.taking_error = true;
  SetServoError(jump_error, "");
  if (await_error_message(jump_error > 0 ? kMessageLimit : milliseconds(0)))
    note_servo_error(jump_error);
  link_state.taking_error = false;
  return end_link_error(jump_error);
}

void update_table_matrix() {
  StatusSegment& status = *cv();
  if (status.table_alignment.state == 1) m_getrotmat(status.table_angle, 2, status.table_matrix);
}

int valread() {
  int mode = kManualMode;
  if (const int error = GetValMode(mode)) return error;
  const bool ask_table = link_state.ask_table;
  // Under computer control the probe stands where it was sent, unless it met the part on its way.
  if (without_controller() || (mode == kAutoMode && !ask_table && !link_state.stopped_short)) {
    take_commanded_position();
    return 0;
  }
  if (mode == kAutoMode && link_state.stopped_short)
    if (const int error = movwait()) return error;
  if (const int error = drop_late_answers()) return error;
  const int failed = protocol().say(ask_table ? Phrase::kReadTablePosition : Phrase::kReadPosition);
  if (failed) {
    lprintf(0, "valread(): addnode STOP failed %d\n", failed);
    return failed;
  }
  // A late answer about the fly mode ends a wait too, and holds no position.
  do {
    if (const int error = wait_for(0, kAnswerPosition)) return error;
  } while (answer().code != kAnswerPosition);
  const auto position = answer().get<PositionRecord>();
  std::copy_n(position.xyz, 3, link_state.readmach);
  cv()->table_angle = position.table_angle;
  vtalk.AB[0] = position.wrist[0];
  vtalk.AB[1] = position.wrist[1];
  if (ask_table) {
    link_state.commanded_table = position.table_angle;
    link_state.ask_table = false;
  }
  lprintf(trace::kVmodule, "EXIT VALREAD(): cmd=%lf   act=%lf\n", link_state.commanded_table,
          cv()->table_angle);
  update_table_matrix();
  if (std::exchange(link_state.stopped_short, false))
    to_machine(link_state.readmach).copy_to(link_state.writemach);
  return 0;
}

int valreaddly() {
  if (without_controller()) {
    take_commanded_position();
    return 0;
  }
  if (CanDoDCC('T') == 0) {
    link_state.ask_table = true;
    if (const int error = valread()) return error;
  }
  if (const int error = movwait()) return error;
  if (const int action = SystemSleep("COUNT/READ", vtalk.delay, false)) return action;
  if (const int error = drop_late_answers()) return error;
  if (const int error = protocol().say(Phrase::kReadCounters)) return error;
  if (const int error = wait_for(0, kAnswerPosition)) return error;
  StatusSegment& status = *cv();
  std::copy_n(status.counter_xyz, 3, link_state.readmach);
  status.table_angle = status.counter_table;
  vtalk.AB[0] = status.counter_a;
  vtalk.AB[1] = status.counter_b;
  update_table_matrix();
  lprintf(trace::kVmodule, "EXIT VALREADDLY(): cmd=%lf   act=%lf\n", link_state.commanded_table,
          status.table_angle);
  return 0;
}

int valauto() {
  int mode = kManualMode;
  if (const int error = GetValMode(mode)) return error;
  if (mode == kAutoMode) return 0;
  if (const int error = protocol().say(Phrase::kAutomatic)) return error;
  if (const int error = repeat_lost_settings()) return error;
  if (CanDoDCC('T') == 0) link_state.ask_table = true;
  if (const int error = valread()) return error;
  to_machine(link_state.readmach).copy_to(link_state.writemach);
  if (const int error = PutValMode(kAutoMode)) return error;
  const int error = protocol().nosmash();
  return error ? error : settle_table();
}

int valmanual() {
  int mode = kManualMode;
  if (const int error = GetValMode(mode)) return error;
  if (mode == kManualMode) return 0;
  if (const int error = protocol().say(Phrase::kManual)) return error;
  return PutValMode(kManualMode);
}

int fplcounters(bool on) {
  cv()->report_rate = on ? vtalk.rep_rate : 0;
  return protocol().say(Phrase::kReportRate);
}

int go_estop() {
  if (const int error = valmanual()) return error;
  return protocol().say(Phrase::kRelaysOff);
}

int no_estop() { return protocol().say(Phrase::kRelaysOn); }

void await_purge(bool (*is_done)()) {
  note_stop();
  ++link_state.purges;
  const auto end = Clock::now() + seconds(5);
  for (Doorbell bell(kMeasuringProgram); !is_done(); bell.wait(kLookForRequests)) {
    watch_link();
    if (link_is_lost()) break;
    if (Clock::now() < end) continue;
    lprintf(0, "Timeout from DoPurge\n");
    break;
  }
  forget_commands();
  PutJumpError(0);
  PutValMode(kManualMode);  // the probe isn't where it was sent
  settings_may_be_lost();
}

void DoServoContinue() {
  lprintf(0, "DoServoContinue : %d\n", without_controller());
  sendit(kContinueMachine);
}

void SendIdle() {
  lprintf(0, "SendIdle : %d\n", without_controller());
  sendit(kProgramIdle);
}

void SendActive() {
  lprintf(0, "SendActive : %d\n", without_controller());
  sendit(kProgramActive);
}

void DoCtllinkResetPB() {
  lprintf(0, "CtllinkResetPB : %d\n", without_controller());
  sendit(kResetHits);
}

void SetInValtalk(int code, bool on) {
  if (on && InValtalk == 0) InValtalk = code;
  if (!on && InValtalk == code) InValtalk = 0;
}

int wait_for_hits(int hits, int limit_s) {
  hits = std::min(hits, kMaxHits);
  Clock::time_point start = Clock::now();
  bool move_ended = false;
  for (Doorbell bell(kMeasuringProgram);; bell.wait(kLookForRequests)) {
    if (const int action = serve_operator("CheckPoints", start)) return action;
    if (const int error = CheckCtllinkError()) return error;
    const int unread = NumberToBeReadPB();
    if (unread < 0) {
      lprintf(trace::kVmodule, "CheckPoints: NumberToBeReadPB failed\n");
      return unread;
    }
    if (unread >= hits) return 0;
    if (link_is_lost()) return lost_link_error();
    if (!link_state.flying) {
      if (move_ended) return kErrMissingHits;
      // The other link process uses that word for the state of the probe.
      if (cv()->motion_check || servo_kind() != kVarel) {
        if (const int error = movwait()) return error;
        move_ended = true;
        ring_doorbell(kMeasuringProgram);  // the hits have come by now, or never will
        continue;
      }
    }
    if (limit_s > 0 && Clock::now() - start >= seconds(limit_s)) return kErrTimeOut;
  }
}

}  // namespace qt7
