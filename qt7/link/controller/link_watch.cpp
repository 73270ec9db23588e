#include "qt7/link/controller/link_watch.h"

#include <fcntl.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <optional>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/ipc/machine_hold.h"
#include "qt7/ipc/processes/process_tree.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/server/events.h"

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds kLookEvery{250};
constexpr int kLooksAtStopped = 5;  // a whole job that was stopped goes on all at once
constexpr int kEndLimit_ms = 1000;
constexpr std::chrono::seconds kBetweenAttempts{2};

struct Watch {
  bool on = false, lost = false;
  bool restartable = false, restart_failed = false;
  std::optional<bool> program_active;  // a console run says neither
  bool settings_lost = false, probe_owed = false;
  LinkServoError loss = kLinkLost;
  int stopped_for = 0;  // looks
  Clock::time_point next_look, next_attempt;
} watch;

bool processes_work() {
  bool stopped = false;
  for (const int32_t process : {cv()->port_process, cv()->link_process}) {
    const Activity activity = process > 0 ? activity_of(process) : Activity::kRuns;  // not yet up
    if (activity == Activity::kEnded) return false;
    stopped |= activity == Activity::kStopped;
  }
  watch.stopped_for = stopped ? watch.stopped_for + 1 : 0;
  return watch.stopped_for < kLooksAtStopped;
}

bool own_process_lives() {
  return std::ranges::any_of(std::array{cv()->port_process, cv()->link_process}, [](int process) {
    return process > 0 && activity_of(process) != Activity::kEnded;
  });
}

// False: another program has the line, and the machine is its own.
bool hold_machine() {
  PortEntry servo;
  if (PORTgetcodes("SERVO", servo) < 0) return true;
  const int line =
      open(real_path(servo.device.view()).c_str(), O_WRONLY | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (line < 0) return true;
  const bool ours = own_process_lives() || claim_line(line);
  if (ours && !send_hold(line, servo_kind())) lprintf(0, "the machine can't be held\n");
  close(line);
  return ours;
}

std::string text_of_loss() {
  std::string text;
  GetServoErrorText(watch.loss, text);
  return text;
}

// As the link process reports its errors.
void report_loss() {
  CtlMsg report = answer();
  report.type = kMeasuringProgram;
  report.sender = kLinkProcess;
  report.code = kAnswerServoError;
  report.set(ServoErrorRecord{vtalk.line, {text_of_loss()}});
  PutJumpError(watch.loss);
  if (PutMsg(report)) lprintf(0, "its error has no text\n");
}

void lose_link() {
  lprintf(0, "the link to the controller was lost\n");
  watch.loss = hold_machine() ? kLinkLost : kLineTaken;  // both processes may have died
  end_link_processes();
  messclear();
  cv()->link_busy = cv()->kill_request = cv()->popup_open = 0;
  cv()->motions_in_flight = 0;
  watch.lost = link_state.homing_in_doubt = true;
  report_loss();
}

bool needs_machine(ControllerCode request) {
  for (const ControllerCode other : {CCINIT, CCUNINIT, CCMESSCLEAR, CCDOPURGE, CCDOPAUSE,
                                     CCDOCONTINUE, CCSENDIDLE, CCSENDACTIVE, CCSAVEENDWRIST})
    if (request == other) return false;
  return true;
}

// As at the start, every wait has its limit and nobody interrupts.
int restart() {
  const bool left_errors = std::exchange(link_state.leaves_errors, false);
  const int32_t read_messages = std::exchange(event_state().ReadMessages, 0);
  link_state.initialising = true;
  ResetAll();
  PutValMode(kManualMode);
  const int error = protocol().reconnect();
  link_state.initialising = false;
  event_state().ReadMessages = read_messages;
  link_state.leaves_errors = left_errors;
  watch.restart_failed = error != 0;
  if (!error) {
    if (watch.program_active) sendit(*watch.program_active ? kProgramActive : kProgramIdle);
    return 0;
  }
  end_link_processes();
  ResetAll();
  watch.lost = true;
  watch.next_attempt = Clock::now() + kBetweenAttempts;
  return error == kErrServo ? error : lost_link_error();
}

}  // namespace

bool start_port_process(std::string_view name) {
  messclear();
  cv()->link_process = 0;
  const int process = start_program("/u/qt7/xeq/" + std::string(name),
                                    {std::string(name), std::to_string(XdvName)});
  if (process < 0) return false;
  cv()->port_process = process;
  watch.on = true;
  watch.lost = false;
  watch.stopped_for = 0;
  return true;
}

// The link process first: it has the last words to the controller.
void end_link_processes() {
  watch.on = false;
  end_process(std::exchange(cv()->link_process, 0), kEndLimit_ms);
  end_process(std::exchange(cv()->port_process, 0), kEndLimit_ms);
}

void watch_link() {
  if (!watch.on || Clock::now() < watch.next_look) return;
  watch.next_look = Clock::now() + kLookEvery;
  if (!processes_work()) lose_link();
}

bool link_is_lost() { return watch.lost; }

int lost_link_error() {
  SetServoError(watch.loss, text_of_loss());
  return kErrServo;
}

int restore_link_for(ControllerCode request) {
  if (request == CCSENDACTIVE || request == CCSENDIDLE)
    watch.program_active = request == CCSENDACTIVE;
  if (request == CCDOPURGE) try_link_again();  // a new beginning
  watch_link();
  if (!watch.lost || !needs_machine(request)) return 0;
  if (cv()->jump_error && !watch.restart_failed) return 0;  // the loss must first stop the program
  const bool may_try = watch.restartable && Clock::now() >= watch.next_attempt;
  const int error = may_try ? restart() : lost_link_error();
  if (!error || !link_state.leaves_errors) return error;
  if (!cv()->jump_error) report_loss();  // a screen must come up all the same
  return 0;
}

void allow_link_restart() { watch.restartable = true; }

void try_link_again() { watch.next_look = watch.next_attempt = {}; }

void reset_link_watch() { watch = {}; }

void settings_may_be_lost() { watch.settings_lost = !without_controller(); }

int repeat_lost_settings() {
  if (!watch.settings_lost) return 0;
  if (const int error = protocol().repeat_settings()) return error;
  watch.settings_lost = false;
  return 0;
}

bool& probe_is_owed() { return watch.probe_owed; }

}  // namespace qt7
