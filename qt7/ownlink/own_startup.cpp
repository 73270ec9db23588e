#include "qt7/ownlink/own_startup.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/startup.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/ownlink/node.h"
#include "qt7/ownlink/profiles.h"

namespace qt7::own {
namespace {

constexpr int kLinkStartLimit_s = 12;  // the link process itself may wait 10 s for the port process

// The program ends, with the reason as the text of the error. The history of errors has room for 59
// letters of it.
int refuse(const char* reason) {
  SetServoError(kErrServoFatal, reason);
  return kErrServoFatal;
}

int read_sysparam() {
  state.kerrowservo = {};
  std::string bytes;
  if (read_file(kParameterFile, bytes) == 0) {
    const std::size_t words = std::min<std::size_t>(bytes.size() / sizeof(int32_t), kParameters);
    std::memcpy(state.kerrowservo.data(), bytes.data(), words * sizeof(int32_t));
    return 0;
  }
  if (without_controller()) return 0;
  fprintf(stderr, "FATAL ERROR: QT7 can not open sysparam file %s!!!\n", "syspar.bin");
  return refuse("Enter the controller's parameters: syspar.bin is missing");
}

int start_processes() {
  if (servo_kind() != kOwnServo) {
    constexpr const char* kReason = "The port table (uart.bin) needs SERVO with the driver T&K";
    fprintf(stderr, "QT7: %s\n", kReason);
    return refuse(kReason);
  }
  if (!start_port_process("portpump.exe")) {
    perror("QT7: forking portpump ");
    return refuse("portpump can't be started. Check the installation");
  }
  const int error = wait_for(kLinkStartLimit_s, kAnswerReady);
  if (error) lprintf(0, "ERROR: waiting for ctllink module to startup\n");
  return error;
}

int onetimeinit() {
  find_machine(kOwnServo);
  if (servo_kind() == kOwnServo || servo_kind() == kMorlix)
    if (const int error = read_sysparam()) return error;
  return without_controller() ? 0 : start_processes();
}

void take_parameters() {
  auto& p = state.kerrowservo;
  if (p[kTableSpeed] < 1) p[kTableSpeed] = 360000;
  if (p[kTableAcceleration] < 1) p[kTableAcceleration] = 288000;
  if (p[kCountsPerTurn] < 361) p[kCountsPerTurn] = 3600000;
  const double per_mm = p[kCountsPerMm] < 1 ? 1000 : p[kCountsPerMm];
  for (int i = 0; i < 3; ++i) {
    state.axesdata.upper[i] = p[kUpperLimits + i] / per_mm;
    state.axesdata.lower[i] = p[kLowerLimits + i] / per_mm;
  }
  state.ttpijkupd = std::max(p[kTouchProbeTicks], static_cast<int32_t>(per_mm / 5));
  state.hrdijkupd = std::max(p[kHardProbeTicks], 10 * std::min(state.ttpijkupd, INT32_MAX / 10));
  state.lastposition = {};
  const MotionSet axes = {p[kAcceleration], p[kSpeed]},
                  table = {p[kTableAcceleration], p[kTableSpeed]};
  varinit({per_mm, p[kCountsPerTurn] / 360.0, {axes, axes, axes, axes, table, axes, axes}});
}

// The link process heeds no error from the first of these lines to the last.
int clear_servo_errors() {
  constexpr struct {
    int id;
    Field first, second = {' '};
  } kLines[] = {{kIgnoreErrors, {'M', 0x80}},
                {kUnanswered, {'S', 0x20}, {'L'}},
                {kUnanswered, {'m', 0x42}},
                {kReadOutputs, {'M', 0x80}},
                {kUnanswered, {'m', 0x95}},
                {kUnanswered, {'S', 0x2D}, {'U', 0xFF02}},
                {kReadOutputs, {'m', 0x85}},
                {kUnanswered, {'S', 0x2E}, {'U'}},
                {kUnanswered, {'S', 0x20}, {'L'}},
                {kUnanswered, {'m', 0x42}},
                {kReadOutputs, {'M', 0x80}},
                {kUnanswered, {'m', 0x95}},
                {kUnanswered, {'S', 0x2D}, {'U', 0xFF02}},
                {kHeedErrors, {'M', 0x80}}};
  for (const auto& line : kLines) {
    if (const int error = addnode(line.id, {line.first, line.second})) return error;
    if (line.id != kReadOutputs) continue;
    // A controller that is in trouble may be silent until the later lines have cleared that.
    if (const int error = wait_for(0, kAnswerOutputs); error && error != kErrTimeOut) return error;
  }
  return 0;
}

void step(const char* name) { lprintf(trace::kVmodule, "talkinit--> %s\n", name); }

int take_control() {
  static constexpr std::pair<const char*, int (*)()> kSteps[] = {
      {"flpcounters", [] { return fplcounters(false); }},
      {"clearing servo errors",
       [] { return servo_kind() == kOwnServo ? clear_servo_errors() : 0; }},
      {"set_servomode", [] { return link_state.engaged ? set_servomode(true) : 0; }},
      {"send_defaults", send_defaults},
      {"valread", valread},
      {"probetype", [] { return probetype(true); }},
      {"fplcounters", [] { return fplcounters(true); }},
      {"PutValMode", [] { return PutValMode(kAutoMode); }},
      {"valmanual", valmanual}};
  for (const auto& [name, run] : kSteps) {
    step(name);
    if (const int error = run()) return error;
  }
  std::copy_n(link_state.readmach, 3, link_state.writemach);
  return 0;
}

int talkinit() {
  lprintf(0, "enter talkinit()\n");
  step("messclear");
  messclear();
  if (!std::exchange(link_state.started, true))
    if (const int error = onetimeinit()) return error;
  step("sendit");
  sendit(kReadConstants);
  step("varinit");
  take_parameters();
  link_state.engaged = true;  // a later restart leaves released drives as they are
  const int error = take_control();
  lprintf(0, "exit talkinit()\n");
  return error;
}

}  // namespace

int initialise() {
  int error = talkinit();
  if (!error) error = turnwriston('w');
  if (!error) error = addnode(kSetting, {{'m', 0x95}});
  if (!error) return 0;
  end_link_processes();
  ResetAll();
  link_state.started = false;
  return error;
}

int reconnect() {
  if (const int error = start_processes()) return error;
  sendit(kReadConstants);
  if (const int error = protocol().DoPurge(0)) return error;
  const int32_t probe = vtalk.probetype;
  const int error = take_control();
  cv()->tip.data.probetype = static_cast<int16_t>(vtalk.probetype = probe);  // also after a failure
  if (error) return error;
  if (const int failed = turnwriston('W')) return failed;
  return addnode(kSetting, {{'m', 0x95}});
}

}  // namespace qt7::own
