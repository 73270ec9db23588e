// What the brand controller is told for the steps of a request, and its parameters.
#include <algorithm>
#include <cstdio>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/brand_motion.h"
#include "qt7/link/controller/command_line.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/scan.h"
#include "qt7/link/controller/startup.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/link/jog_buttons.h"
#include "qt7/link/running_program.h"
#include "qt7/link/server/comp_client.h"

namespace qt7 {
namespace {

constexpr int kProbeUnseated = 265;            // servo error
constexpr int kZoneEnd = 17, kZoneStart = 23;  // servo values

int echo_text() {
  std::string text = ServoEcho.str();
  CommandTag tag = kSetting;
  if (text.size() == 1 && std::isalpha(static_cast<unsigned char>(text[0]))) {
    text[0] &= 0x1f;
    if (text[0] == 2) tag = kControlB;
    if (text[0] == 3) tag = kControlC;
  }
  return text.empty() ? 0 : send_line(tag, text);
}

int fly(bool on) {
  if (on && !learning())
    if (const int error = fplcounters(false)) return error;
  if (!on && link_state.flying)
    if (const int error = fplcounters(true)) return error;
  const int error = on ? send_line(kFlyOn, "ENABLE FLY") : send_line(kFlyOff, "DISABLE FLY");
  if (!error) link_state.flying = on;
  return error;
}

int move_for_tool() {
  if (!link_state.flying) return 0;
  if (const int error = send_line(kFlyOff, "DISABLE FLY")) return error;
  return send_line(kFlyOn, "ENABLE FLY");
}

int send_probeinfo() {
  std::string text = "PRBPIN ";
  for (int i = 0; i < 12; ++i) text += "0.0,";
  return send_line(kSetting, text + number_list({vtalk.prbdia}));
}

int send_probe_type() {
  constexpr const char* kCommands[] = {"PRBTYP NUL", "PRBTYP TP2", "PRBTYP SP6"};
  const int type = vtalk.probetype;
  return type >= 0 && type <= 2 ? send_line(kSetting, kCommands[type]) : 0;
}

int switch_wrist(bool on) {
  const int error =
      on ? send_line(kWristOn, "SET_PAR HAVE_PH9,1") : send_line(kWristOff, "SET_PAR HAVE_PH9,0");
  return error ? error : send_line(kSetting, on ? "ENABLE ABOUT" : "DISABLE ABOUT");
}

// With an error table of the system's own, the controller's would correct a second time. The link
// process switches that on again at its end.
int take_correction_over() {
  if (const int error = send_line(kVolcompOff, "SET_PAR VOLCOMP,0")) return error;
  if (has_error_table())
    if (const int error = send_line(kSetting, "DISABLE GEO")) return error;
  return movwait();  // fails when either was refused
}

int take_over() {
  if (const int error = take_correction_over()) return error;
  if (link_state.can_fly)
    if (const int error = send_line(kFlyOff, "DISABLE FLY")) return error;
  link_state.flying = false;
  if (const int error = send_line(kSetting, "PRBRPT 0.0,0.0,0.0")) return error;
  NeedMoveCenter(true);
  return fplcounters(true);
}

class BrandController final : public ControllerProtocol {
 public:
  bool IsTTP() override { return cv()->tip.data.probetype >= 1; }
  double GETservovalue(int index) override;
  void SETservovalue(int index, double value) override;
  int GETservotypemodel(int& type, int& model) override;
  void SETservotypemodel(int type, int model) override;

  int initialise() override;
  void uninitialise() override;
  int reconnect() override;
  int repeat_settings() override;
  int say(Phrase phrase) override;
  int send_defaults() override;
  int switch_buttons(unsigned buttons) override;
  int nosmash() override;
  int DoPurge(int result) override;
  int DoServoPause() override;
  int result_of(int) override { return kErrServo; }

  int check_limits(const Vec3&) override { return 0; }  // the controller knows them
  int move_to(const Vec3& machine) override { return brand::driver(brand::kPositioning, machine); }
  int first_approach() override { return brand::first_approach(); }
  int circular_move() override { return brand::SaveMoveCenter(vtalk.center), 0; }
  int measuring_move(bool on_circle) override { return brand::measuring_move(on_circle); }
  int DoScanLPLine() override { return qt7::DoScanLPLine(); }
  int queue_table_move(const Vec3& corrected) override {
    return brand::queue_table_move(corrected);
  }
  int queue_combined_move(const Vec3& corrected, bool wrist_turns) override {
    return brand::queue_combined_move(corrected, wrist_turns);
  }
  DeadZone dead_zone() override { return {GETservovalue(kZoneStart), GETservovalue(kZoneEnd)}; }
};

int BrandController::initialise() {
  if (const int error = talkinit()) {
    int jump_error = 0;
    if (GetJumpError(jump_error) == 0 && jump_error) SetServoError(error, "Unknown error");
    return error;
  }
  if (const int error = turnwriston('W')) return error;
  return take_over();
}

int BrandController::reconnect() {
  if (const int error = restart_processes()) return error;
  if (GetMachineInfo('w'))
    if (const int error = switch_wrist(vtalk.wrist)) return error;
  if (const int error = repeat_settings()) return error;
  const bool flew = link_state.flying;
  if (const int error = take_over()) return error;
  return flew ? fly(true) : 0;
}

int BrandController::repeat_settings() {
  NeedMoveCenter(true);
  if (const int error = send_defaults()) return error;
  if (link_state.moved_all)
    if (const int error = send_line(kSetting, "DISABLE MOVALL")) return error;
  return vtalk.probetype ? send_probe_type() : 0;
}

void BrandController::uninitialise() {
  printf("VRXQT7: CCUNINIT called\n");
  sendit(kEndLink);
}

int BrandController::say(Phrase phrase) {
  const double* wrist = cv()->tip.data.wrist;
  switch (phrase) {
    case Phrase::kAwaitEndOfMove:
      return send_line(kAwaitEndOfMove, "SHOW MOVABS");
    case Phrase::kReadPosition:
    case Phrase::kReadCounters:
      return send_line(kReadPosition, "GETPOS");
    case Phrase::kReadTablePosition:
      return send_line(kReadTablePosition, "SHOW MOVABS");
    case Phrase::kReportRate:
      return send_line(kReportPosition, "GETPOS");
    case Phrase::kAutomatic:
    case Phrase::kManual:
    case Phrase::kHardProbeTicks:
      return 0;
    case Phrase::kRelaysOff:
      return send_line(kRelaysOff, "DISABLE RELAYS");
    case Phrase::kRelaysOn:
      return send_line(kRelaysOn, "ENABLE RELAYS");
    case Phrase::kProbeType:
      return send_probe_type();
    case Phrase::kProbeDiameter:
      return send_probeinfo();
    case Phrase::kTouchProbeTicks:
      return send_line(kSetting, "ENABLE DVMOUT");
    case Phrase::kWristOff:
      return switch_wrist(false);
    case Phrase::kWristOn:
      return switch_wrist(true);
    case Phrase::kTurnWrist:
      return send_line(kTurnWrist, "PRBHTY PH9," + number_list({wrist[0], wrist[1]}, 2));
    case Phrase::kTableWasTurned:
      return send_line(kTableWasTurned, "");
    case Phrase::kReadInputs:
      return send_line(kReadInputs, "GETPOS");
    case Phrase::kReadOutputs:
      return send_line(kReadOutputs, "GETPOS");
    case Phrase::kWriteOutputs:
      if (const int error = vareladdnode(kSetting, kStartLine, "??outwrite")) return error;
      return addbytes('o', vtalk.outbytes, kAppendAndQueue);
    case Phrase::kEcho:
      return echo_text();
    case Phrase::kFlyOn:
      return fly(true);
    case Phrase::kFlyOff:
      return fly(false);
    case Phrase::kToolMove:
      return move_for_tool();
  }
  return kErrBadRequest;
}

int BrandController::send_defaults() {
  constexpr double kFastestProbing = 25;
  const double speed = vtalk.motion[0].speed / 1000.0;
  const double acceleration = vtalk.motion[0].acceleration / 1000.0;
  const double probing = vtalk.motion[1].speed / 1000.0;
  const std::string lines[] = {"MOVPAR " + number_list({speed, speed, speed}),
                               "ACCEL " + number_list({acceleration, acceleration, acceleration}),
                               "PRBLPA " + number_list({std::min(probing, kFastestProbing)}) +
                                   ",," + number_list({vtalk.prehit}),
                               "PRBGPA " + number_list({vtalk.searchfactor * vtalk.prehit})};
  for (const std::string& line : lines)
    if (const int error = send_line(kSetting, line)) return error;
  if (const int error = send_probeinfo()) return error;
  cv()->acceleration = acceleration;
  cv()->probing_speed = probing;
  cv()->move_speed = speed;
  return 0;
}

int BrandController::switch_buttons(unsigned buttons) {
  enum Probe { kAnyProbe, kTouchTrigger, kOtherProbe };
  static constexpr struct {
    unsigned button;
    Probe probe;
    CommandTag tag;
  } kSwitches[] = {
      {kHitsOn, kTouchTrigger, kSwitchPrintsOn},     {kHitsOn, kTouchTrigger, kSwitchHitsOn},
      {kHitsOn, kOtherProbe, kSwitchScanningHitsOn}, {kPrintsOn, kAnyProbe, kSwitchPrintsOn},
      {kDoneOn, kAnyProbe, kSwitchDoneOn},           {kScanStart, kAnyProbe, kSwitchScanOn},
      {kHitsOff, kTouchTrigger, kSwitchHitsOff},     {kHitsOff, kAnyProbe, kSwitchPrintsOff},
      {kPrintsOff, kAnyProbe, kSwitchPrintsOff},     {kDoneOff, kAnyProbe, kSwitchDoneOff},
      {kScanStop, kAnyProbe, kSwitchScanOff}};
  const Probe fitted = IsTTP() ? kTouchTrigger : kOtherProbe;
  for (const auto& row : kSwitches)
    if ((buttons & row.button) && (row.probe == kAnyProbe || row.probe == fitted))
      if (const int error = send_line(row.tag, "")) return error;
  return 0;
}

int BrandController::nosmash() {
  if (without_controller()) return 0;
  if (const int error = send_line(kCheckCollision, "GETPOS")) return error;
  const bool taken = take_answer() == 1;
  const int code = taken ? answer().code : 0;
  const int32_t line = answer().get<ServoErrorRecord>().line;
  const int error = code == kAnswerServoError ? take_servo_error() : 0;
  messclear();
  if (error) return error;
  if (code != kAnswerUnseated) return 0;
  PutJumpError(kProbeUnseated);
  vtalk.line = line;
  return kErrServo;
}

int BrandController::DoPurge(int result) {
  if (without_controller()) return 0;
  messclear();
  sendit(kPurgeLink);
  lprintf(0, "DoPurge sent CLEARIT to CTLLINK\n");
  await_purge([] {
    int taken;
    while ((taken = take_answer()) == 1 && answer().code != kAnswerPurged) continue;
    return taken != 0;
  });
  return result;
}

int BrandController::DoServoPause() {
  lprintf(0, "DoServoPause : %d\n", without_controller());
  if (!without_controller() && cv()->motions_in_flight > 0 && the_running_program().ProgramRuns()) {
    sendit(kPauseAndAbort);
    return kErrAborted;
  }
  sendit(kPauseMachine);
  return 0;
}

double BrandController::GETservovalue(int index) {
  const auto& values = link_state.parameters;
  const int size = static_cast<int>(values.size());
  if (link_state.servo_kind != kVarel) return 0;
  if (index >= 0) return index < size ? values[index] : 0;
  if (-index + 2 >= size) return 0;
  return *std::min_element(values.begin() - index, values.begin() - index + 3);
}

void BrandController::SETservovalue(int index, double value) {
  auto& values = link_state.parameters;
  if (link_state.servo_kind == kVarel && index >= 0 && index < static_cast<int>(values.size()))
    values[index] = value;
}

int BrandController::GETservotypemodel(int& type, int& model) {
  if (link_state.servo_kind == kVarel) {
    type = link_state.servo_type;
    model = link_state.servo_model;
  }
  return link_state.servo_type;
}

void BrandController::SETservotypemodel(int type, int model) {
  if (link_state.servo_kind != kVarel) return;
  link_state.servo_type = type;
  link_state.servo_model = model;
}

}  // namespace

MachineController& brand_controller() {
  static BrandController controller;
  return controller;
}

}  // namespace qt7
