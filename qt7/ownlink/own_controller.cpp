#include "qt7/ownlink/own_controller.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/controller_protocol.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/startup.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/jog_buttons.h"
#include "qt7/ownlink/moves.h"
#include "qt7/ownlink/node.h"
#include "qt7/ownlink/own_startup.h"
#include "qt7/ownlink/profiles.h"

namespace qt7::own {
namespace {

constexpr int kProbeUnseated = 265;  // servo error
constexpr int kNeedsRestart = 1;     // its process code
constexpr int kPurgeDone = 1;        // in place of a jump error
constexpr int32_t kTouchTrigger = 1;
constexpr auto kGaugeCommand = static_cast<ControlCode>(-94);  // only the counter board has a gauge

// The answer tells the link process what to do from that point of the queue on.
int ask_status(int id) { return addnode(id, {{'M', 0x80}}); }

int switch_probe() {
  const bool on = state.probe_wanted = vtalk.probetype == kTouchTrigger;
  const int board_id = on ? kBoardProbeOn : kBoardProbeOff;
  return addnode(state.servo_type() == kCounterBoard ? board_id : kSetting,
                 {{'M', on ? 0x62 : 0x60}});
}

// Every purge and every error ends in manual mode, so what they have undone is put right here.
int enter_automatic_mode() {
  state.lastposition = {};
  if (const int error = addnode(kSetting, {{'S', 0x23}})) return error;
  if (!state.probe_wanted || IsTTP()) return 0;
  vtalk.probetype = kTouchTrigger;
  return probetype(true);
}

int switch_relays(bool on) {
  if (const int error = addnode(kSetting, {{'m', on ? 0x98 : 0x99}})) return error;
  return ask_status(on ? kRelaysOn : kRelaysOff);
}

int write_outputs() {
  Node node(kSetting, {{'M', 0x72}});
  node.addbytes('o', vtalk.outbytes);
  return node.queue();
}

int fplcountersijk(bool on) {
  if (state.servo_type() == kWithoutProbeVectors) return 0;
  return addnode(kReportPosition, {{'S', 0x54}, {'U', on ? 0xFF : 0}});
}

bool probe_triggers() { return IsTTP() || state.servo_type() == kWithoutProbeVectors; }

// With a hard probe the print button takes the hits.
int switch_hits_on() {
  if (const int error = fplcountersijk(true)) return error;
  if (!probe_triggers()) return ask_status(kSwitchScanningHitsOn);
  if (const int error = ask_status(kSwitchPrintsOn)) return error;
  return addnode(kSwitchHitsOn, {{'M', 0x54}});
}

int switch_hits_off() {
  if (probe_triggers())
    if (const int error = addnode(kSetting, {{'M', 0x55}})) return error;
  if (const int error = ask_status(kSwitchPrintsOff)) return error;
  return fplcountersijk(false);
}

class OwnController final : public ControllerProtocol {
 public:
  int GetMachineInfo(char ability) override {
    const int info = ControllerProtocol::GetMachineInfo(ability);
    return ability == 'p' ? std::min(info, kTouchTrigger) : info;
  }
  bool IsTTP() override { return cv()->tip.data.probetype == kTouchTrigger; }
  double GETservovalue(int index) override { return has(index) ? state.kerrowservo[index] : 0; }
  void SETservovalue(int index, double value) override {
    if (int32_t whole; has(index) && to_counts(value, 1, whole)) state.kerrowservo[index] = whole;
  }
  int GETservotypemodel(int& type, int& model) override {
    if (has(kServoType)) type = state.servo_type(), model = state.kerrowservo[kServoModel];
    return state.servo_type();
  }
  void SETservotypemodel(int type, int model) override {
    SETservovalue(kServoType, type);
    SETservovalue(kServoModel, model);
  }
  int DoServoReinit(bool check_type) override;
  int DoTormexCmd(std::string_view command) override;

  int initialise() override { return own::initialise(); }
  void uninitialise() override { sendit(kEndLink); }
  int reconnect() override { return own::reconnect(); }
  int repeat_settings() override;
  int say(Phrase phrase) override;
  int send_defaults() override { return own::send_defaults(); }
  int switch_buttons(unsigned buttons) override;
  int nosmash() override;
  int DoPurge(int result) override;
  int DoServoPause() override;
  int result_of(int servo_error) override;

  int check_limits(const Vec3& corrected) override { return own::check_limits(corrected); }
  int move_to(const Vec3& machine) override { return own::move_to(machine); }
  int first_approach() override { return machine_move(); }
  int circular_move() override { return own::circular_move(); }
  int measuring_move(bool) override { return own::measuring_move(); }  // its arc has been made
  int DoScanLPLine() override { return kErrBadRequest; }
  int queue_table_move(const Vec3& corrected) override { return own::queue_table_move(corrected); }
  int queue_combined_move(const Vec3& corrected, bool wrist_turns) override {
    return own::queue_combined_move(corrected, wrist_turns);
  }
  DeadZone dead_zone() override {
    return {GETservovalue(kDeadZoneStart), GETservovalue(kDeadZoneEnd)};
  }

 private:
  bool has(int parameter) {
    return (servo_kind() == kOwnServo || servo_kind() == kMorlix) && parameter >= 0 &&
           parameter < kParameters;
  }
};

int OwnController::DoServoReinit(bool check_type) {
  if (check_type && state.servo_type() != kCounterBoard) return kErrNotOffered;
  sendit(kReadConstants);
  return 0;
}

int OwnController::DoTormexCmd(std::string_view command) {
  if (state.servo_type() != kCounterBoard) return kErrNotOffered;
  sendit(kGaugeCommand, command);
  return 0;
}

int OwnController::say(Phrase phrase) {
  switch (phrase) {
    case Phrase::kAwaitEndOfMove:
      return ask_status(kAwaitEndOfMove);
    case Phrase::kReadPosition:
      return addnode(kReadPosition, {{'M', 0x58}});
    case Phrase::kReadTablePosition:
      return addnode(kReadTablePosition, {{'M', 0x58}});
    case Phrase::kReadCounters:
      return addnode(kReadPosition, {{'M', 0x50}});
    case Phrase::kReportRate:
      lprintf(trace::kVmodule, "Periodic report rate: vtalk.rep_rate = %d; actual = %d\n",
              vtalk.rep_rate, cv()->report_rate);
      return addnode(kReportPosition, {{'S', 0x20}, {'L', cv()->report_rate}});
    case Phrase::kAutomatic:
      return enter_automatic_mode();
    case Phrase::kManual:
      return addnode(kSetting, {{'S', 0x24}});
    case Phrase::kRelaysOff:
      return switch_relays(false);
    case Phrase::kRelaysOn:
      return switch_relays(true);
    case Phrase::kProbeType:
      return switch_probe();
    case Phrase::kTouchProbeTicks:
      return addnode(kSetting, {{'S', 0x50}, {'U', state.ttpijkupd}});
    case Phrase::kHardProbeTicks:
      return addnode(kSetting, {{'S', 0x50}, {'U', state.hrdijkupd}});
    case Phrase::kWristOff:
      return addnode(kSetting, {{'S', 0x25}, {'U'}});
    case Phrase::kWristOn:
      return addnode(kSetting, {{'S', 0x25}, {'U', 9}});
    case Phrase::kTurnWrist:
      return queue_wrist_move();
    case Phrase::kTableWasTurned:
      return ask_status(kTableWasTurned);
    case Phrase::kReadInputs:
      return addnode(kReadInputs, {{'M', 0x70}});
    case Phrase::kReadOutputs:
      return addnode(kReadOutputs, {{'M', 0x71}});
    case Phrase::kWriteOutputs:
      return write_outputs();
    case Phrase::kProbeDiameter:
    case Phrase::kEcho:
    case Phrase::kFlyOn:
    case Phrase::kFlyOff:
    case Phrase::kToolMove:
      return 0;
  }
  return kErrBadRequest;
}

int OwnController::repeat_settings() {
  if (const int error = send_defaults()) return error;
  return probe_is_owed() ? switch_probe() : 0;
}

int OwnController::switch_buttons(unsigned buttons) {
  static constexpr std::pair<JogButtons, int (*)()> kSwitches[] = {
      {kHitsOn, switch_hits_on},
      {kPrintsOn, [] { return ask_status(kSwitchPrintsOn); }},
      {kDoneOn,
       [] {
         return addnode(kSwitchDoneOn, {{'M', 0x5A}});
       }},
      {kScanStart, [] { return ask_status(kSwitchScanOn); }},
      {kHitsOff, switch_hits_off},
      {kPrintsOff, [] { return ask_status(kSwitchPrintsOff); }},
      {kDoneOff,
       [] {
         return addnode(kNoDoneButton, {{'M', 0x5A}});
       }},
      {kScanStop, [] { return ask_status(kSwitchScanOff); }}};
  for (const auto& [button, send] : kSwitches)
    if (buttons & button)
      if (const int error = send()) return error;
  return 0;
}

int OwnController::nosmash() {
  if (without_controller()) return 0;
  if (const int error = drop_late_answers()) return error;
  if (const int error = ask_status(kCheckCollision)) return error;
  if (const int error = wait_for(0, kAnswerSeated, kAnswerUnseated)) return error;
  if (answer().code == kAnswerSeated || !IsTTP()) return 0;
  PutJumpError(kProbeUnseated);
  const int error = qt7::CheckCtllinkError();
  return error ? error : kErrServo;
}

int OwnController::DoPurge(int result) {
  if (without_controller()) return 0;
  messclear();
  sendit(kPurgeLink);
  lprintf(trace::kVmodule, "DoPurge sent CLEARIT to CTLLINK\n");
  await_purge([] {
    int word = 0;
    return GetJumpError(word) != 0 || word == kPurgeDone;
  });
  messclear();  // what the link process said before it obeyed
  return result;
}

int OwnController::DoServoPause() {
  lprintf(trace::kLevel, "DoServoPause : %d\n", XdvName & kNoController);
  sendit(kPauseMachine);
  return 0;
}

int OwnController::result_of(int servo_error) {
  int process_code = 0, display_code = 0;
  std::string text;
  GetServoError(servo_error, CanDoDCC('X') != 0, process_code, display_code, text);
  const int result = process_code == kNeedsRestart ? kErrServoFatal : kErrServo;
  lprintf(trace::kVmodule, "CheckIplError: GetJumpError = %d; RetVal = %d\n", servo_error, result);
  lprintf(trace::kVmodule, "CheckIplError: Line = %d; Msg = %s\n", vtalk.line, text.c_str());
  return result;
}

}  // namespace
}  // namespace qt7::own

qt7::MachineController& qt7::own_controller() {
  static own::OwnController controller;
  return controller;
}
