#include "qt7/link/controller/startup.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/wait.h"
#include "qt7/store/roles/sheet_metal.h"

namespace qt7 {
namespace {

constexpr const char* kPortTable = "/u/qt7/sys_data/files/uart.bin";
constexpr int kErrPortProcess = kErrServoFatal;
// Servo values by index; below 0 the smallest of three axes.
enum { kMoveSpeed = -1, kAxesAcceleration = -8, kTableSpeed = 4, kProbingSpeed = 7 };
enum { kAcceleration = 8, kTableAcceleration = 11 };

int32_t thousandths(double value) {
  return static_cast<int32_t>(std::clamp(value * 1000, -2147483648.0, 2147483647.0));
}

void find_controller_kind(ServoKind usual) {
  link_state.servo_kind = usual;
  // At a desk there may be no port table.
  if (without_controller() && !file_exists(kPortTable)) return;
  PortEntry entry;
  if (PORTgetcodes("SERVO", entry) < 0)
    fprintf(stderr, "error in servo, using serial communications\n");
  const int kind = PORTgettype("SERVO");
  if (kind < 0)
    fprintf(stderr, "error in servo, using kerrow protocol\n");
  else
    link_state.servo_kind = kind;
}

int32_t time_of_homing() {
  constexpr int kMachineFiles = 4;
  std::string path, text;
  const int32_t now = static_cast<int32_t>(std::time(nullptr));
  if (f_MakeName("LastTimeHomed", kMachineFiles, path) || read_file(path, text)) return now;
  const int32_t homed = leading_integer(text);
  return homed ? homed : now;
}

// The link process first reads the controller's constants.
int start_processes() {
  if (!start_port_process("vrxportpump.exe")) {
    perror("VRXQT7: forking vrxportpump ");
    SetServoError(kErrPortProcess, "vrxportpump can't be started. Check the installation");
    return kErrPortProcess;
  }
  if (const int error = wait_for(32, kAnswerReady)) {
    printf("ERROR: waiting for ctllink module to startup\n");
    return error;
  }
  sendit(kReadConstants);
  if (const int error = wait_for(8, kAnswerConstants)) {
    printf("ERROR: waiting for QT7VRX_CONSTANT data\n");
    return error;
  }
  read_sysparam();
  sendit(kAskFlyCapability);
  const int error = wait_for(8, kAnswerFlyCapable);
  if (error == kErrTimeOut) {
    printf("waiting for flycapable.\n");
    return 0;
  }
  return error;
}

void set_resolutions(double per_mm, double per_degree) {
  StatusSegment& status = *cv();
  for (int i = 0; i < 3; ++i) {
    status.axis_scale[i] = per_mm;
    status.resolution[0][i] = per_mm > 1001 ? 4 : 3;
    status.resolution[1][i] = per_mm > 501 ? 5 : 4;
  }
  status.axis_scale[3] = per_degree;
  for (double* row : status.resolution) {
    row[3] = std::trunc(std::log10(per_degree));
    row[4] = row[5] = 2;
  }
}

void fill_motion_sets(const MachineValues& machine) {
  constexpr int32_t kRegisters[7][4] = {{5, 32, 0, 10}, {34, 5, 0, 11}, {32, 32, 32, 12},
                                        {5, 32, 6, 13}, {5, 32, 0, 14}, {32, 32, 32, 15},
                                        {5, 32, 7, 26}};
  for (int i = 0; i < 7; ++i) {
    vtalk.motion[i] = machine.fastest[i];
    std::copy_n(kRegisters[i], 4, vtalk.motion[i].registers);
  }
  MotionSet& probing = vtalk.motion[1];
  probing.speed = static_cast<int32_t>(probing.speed * 0.05);
}

void set_table_limits() {
  SETservovalue(kTableSpeed, 360);
  SETservovalue(kTableAcceleration, 360);
}

MachineValues brand_values() {
  set_table_limits();
  const auto limits = [](int acceleration, int speed) {
    return MotionSet{thousandths(GETservovalue(acceleration)), thousandths(GETservovalue(speed))};
  };
  const MotionSet axes = limits(kAxesAcceleration, kMoveSpeed);
  return {1000,
          3600,
          {axes, limits(kAcceleration, kProbingSpeed), axes, axes,
           limits(kTableAcceleration, kTableSpeed), axes, limits(kAcceleration, kMoveSpeed)}};
}

int switch_relays(bool on) {
  if (const int error = on ? no_estop() : go_estop()) return error;
  return movwait();
}

}  // namespace

void read_sysparam() {
  link_state.parameters = {};
  std::string text;
  if (read_file(kParameterFile, text)) {
    fprintf(stderr, "ERROR: QT7 cannot open %s!!!\n", std::string(kParameterFile).c_str());
    return;
  }
  constexpr std::size_t kLongestLine = 120;
  constexpr int kValuesOfLine = 6;
  auto& values = link_state.parameters;
  std::size_t count = 0;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t end = std::min(text.find('\n', at), text.size());
    const std::string line = text.substr(at, std::min(end - at, kLongestLine));
    at = end + 1;
    if (line.starts_with('!')) continue;
    char name[kLongestLine + 1];
    double read[kValuesOfLine];
    const int words = sscanf(line.c_str(), "%120s %lf %lf %lf %lf %lf %lf", name, &read[0],
                             &read[1], &read[2], &read[3], &read[4], &read[5]);
    for (int i = 0; i + 1 < words && count + 1 < values.size(); ++i) values[++count] = read[i];
  }
  values[0] = static_cast<double>(count);
}

void find_machine(ServoKind usual) {
  find_controller_kind(usual);
  vtalk.homed = time_of_homing();
}

int onetimeinit() {
  find_machine(kVarel);
  read_sysparam();
  return without_controller() ? 0 : start_processes();
}

void varinit(const MachineValues& machine) {
  StatusSegment& status = *cv();
  status.link_busy = 0;
  status.motions_in_flight = 0;
  vtalk.retract = vtalk.prehit = 2.54;
  vtalk.searchfactor = 3;
  vtalk.rep_rate = 100;
  vtalk.retmode = 1;
  std::fill_n(status.tip.data.xyz, 3, 0.0);
  status.table_angle = 0;
  status.table_alignment.state = 0;
  set_resolutions(machine.counts_per_mm, machine.counts_per_degree);
  int type = 0, model = 0;
  GETservotypemodel(type, model);
  if (servo_kind() == kMorlix)
    SETservotypemodel(5, model);
  else if (type < 0 || type > 6 || type == 5)
    SETservotypemodel(3, servo_kind() == kVarel ? 0 : model);
  fill_motion_sets(machine);
  vtalk.AB[0] = vtalk.AB[1] = -1;
  std::fill_n(status.tip.data.wrist, 2, without_controller() ? 0.0 : -1.0);
  vtalk.wrist = GetMachineInfo('w');
  status.tip.data.wristtype = static_cast<int16_t>(vtalk.wrist);
  PutJumpError(0);
  the_sheet_metal().sm_init();
}

int talkinit() {
  messclear();
  PutJumpError(0);
  if (!std::exchange(link_state.started, true))
    if (const int error = onetimeinit()) return error;
  varinit(brand_values());
  if (fplcounters(false)) lprintf(trace::kVmodule, "the counters stay on\n");
  if (const int error = set_servomode(true)) return error;
  if (const int error = protocol().send_defaults()) return error;
  if (const int error = valread()) return error;
  if (const int error = probetype(true)) return error;
  if (const int error = PutValMode(kAutoMode)) return error;
  if (const int error = valmanual()) return error;
  std::copy_n(link_state.readmach, 3, link_state.writemach);
  return 0;
}

int restart_processes() {
  if (const int error = start_processes()) return error;
  set_table_limits();
  return link_state.engaged ? switch_relays(true) : 0;
}

int set_servomode(bool start) {
  if (start) {
    if (const int error = switch_relays(true)) return error;
    vtalk.servomode = 1;
    link_state.engaged = true;
    return 0;
  }
  const bool engage = vtalk.servomode != 0;
  if (engage == link_state.engaged) return 0;
  int type = 0, model = 0;
  if (GETservotypemodel(type, model) != 0) {
    vtalk.servomode = 1;
    link_state.engaged = true;
    return 0;
  }
  if (engage) {
    if (!the_operator().MsgeConfirm("", "Engage the drives now")) return kErrAborted;
    if (const int error = switch_relays(true)) return error;
  } else {
    if (const int error = switch_relays(false)) return error;
    if (!the_operator().MsgeConfirm("", "Safe to Disengage the drives")) {
      const int error = switch_relays(true);
      vtalk.servomode = 1;
      return error ? error : kErrAborted;
    }
  }
  link_state.engaged = engage;
  return 0;
}

int probetype(bool report) {
  int error = protocol().say(Phrase::kProbeType);
  if (!error) error = movwait();
  if (error) vtalk.probetype = 0;
  probe_is_owed() = false;
  cv()->tip.data.probetype = static_cast<int16_t>(vtalk.probetype);
  lprintf(trace::kVmodule, "probetype(%d): probe = %d; valerror = %d\n", report, vtalk.probetype,
          error);
  if (error || !report) return error;
  return protocol().say(IsTTP() ? Phrase::kTouchProbeTicks : Phrase::kHardProbeTicks);
}

}  // namespace qt7
