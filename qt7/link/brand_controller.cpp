// The requests to the brand controller, and what its machines can do.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <random>
#include <string>
#include <thread>

#include "qt7/foundation/config.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/servo_db.h"
#include "qt7/foundation/units.h"
#include "qt7/foundation/upcalls.h"
#include "qt7/ipc/coordinate_frames.h"
#include "qt7/ipc/hit_buffer.h"
#include "qt7/ipc/status_segment.h"
#include "qt7/link/command_line.h"
#include "qt7/link/controller.h"
#include "qt7/link/jog_buttons.h"
#include "qt7/link/link_state.h"
#include "qt7/link/machine_controller.h"
#include "qt7/link/motion.h"
#include "qt7/link/scan.h"
#include "qt7/link/startup.h"
#include "qt7/link/wait.h"
#include "qt7/link/wrist_table.h"

namespace qt7 {

int PutOfflinePoint(const char* caller) {
  SetPoint hit;
  std::copy_n(vtalk.xyz, 3, hit.xyz);
  std::copy_n(vtalk.ijk, 3, hit.ijk);
  hit.table_angle = vtalk.W;
  hit.tip_address = cv()->tip.data.rbyteoffset;
  lprintf(trace::kPoints, "%s: %lf %lf %lf\n", caller, hit.xyz[0], hit.xyz[1], hit.xyz[2]);
  const int error = PutPoint(hit);
  upcalls().FlyingProbe(vtalk.xyz, true, true);
  return error;
}

namespace {

int read_position(int (*read)()) {
  const int error = read();
  if (!error) std::copy_n(link_state.readmach, 3, vtalk.xyz);
  return error;
}

int start_move() {
  if (const int error = turn_if_needed()) return error;
  return valauto();
}

int go_to_target() {
  if (without_controller()) upcalls().FlyingProbe(vtalk.xyz, true, true);
  to_machine(vtalk.xyz, link_state.writemach);
  return 0;
}

int machine_move(bool move) {
  if (const int action = upcalls().CheckForAction("FpxValTalk")) return action;
  if (const int error = start_move()) return error;
  go_to_target();
  return move ? driver(kPositioning) : 0;
}

int raw_move() {
  if (const int error = start_move()) return error;
  std::copy_n(vtalk.xyz, 3, link_state.writemach);
  return driver(kPositioning);
}

int relative_move() {
  if (const int error = start_move()) return error;
  if (const int error = valread()) return error;
  for (int i = 0; i < 3; ++i) vtalk.xyz[i] += link_state.readmach[i];
  go_to_target();
  return driver(kPositioning);
}

// From table to raw machine coordinates; the tip's offset is applied later.
void raw_point(const double from[3], double to[3]) {
  std::copy_n(from, 3, to);
  a_trans2raw(true, cv()->table_alignment, cv()->table_matrix, to);
}

int measuring_move(bool on_circle) {
  if (const int action = upcalls().CheckForAction("FpxValTalk-MEASMOVE")) return action;
  if (without_controller()) {
    if (const int error = CheckCtllinkError()) {
      lprintf(0, "CCMEASMOVE +OFFLINE+ = %d\n", error);
      return error;
    }
    if (const int error = PutOfflinePoint("CCMEASMOVE")) return error;
  }
  if (const int error = start_move()) return error;
  if (const int error = valread()) return error;
  double end[3], back[3];
  for (int i = 0; i < 3; ++i) {
    end[i] = vtalk.xyz[i] + vtalk.prbdia / 2 * vtalk.ijk[i];
    back[i] = vtalk.xyz[i] - vtalk.retract * vtalk.ijk[i];
  }
  to_machine(end, link_state.writemach);
  if (const int error = on_circle ? cirdriver() : driver(kMeasuring)) return error;
  raw_point(vtalk.retmode == 2 ? vtalk.nextpre : back, link_state.retractp);
  if (!vtalk.noretract) return fplretract();
  lprintf(trace::kVmodule, "NO RETRACT\n");
  vtalk.retracted = 1;
  return 0;
}

int turn_external_table() {
  enum { kRelative = 3 };
  if (const int error = movwait()) return error;
  StatusSegment& status = *cv();
  const double angle =
      ufxmakepos(vtalk.tabmode == kRelative ? status.table_angle + vtalk.W : vtalk.W);
  const int serving = InValtalk;
  InValtalk = 0;
  const int error = upcalls().UpdateExternalTable(angle);
  InValtalk = serving;
  if (error) return error;
  status.counter_table = status.table_angle = status.commanded_table_angle = vtalk.W = angle;
  if (const int failed = send_line(kTableWasTurned, "")) return failed;
  update_table_matrix();
  return 0;
}

int turn_table() {
  switch (CanDoDCC('T')) {
    case 0:
      if (const int error = valread()) return error;
      return rotate();
    case 2:
      return turn_external_table();
    default:
      return 0;
  }
}

int initialise() {
  if (const int error = talkinit()) {
    int jump_error = 0;
    if (GetJumpError(jump_error) == 0 && jump_error) SetServoError(error, "Unknown error");
    return error;
  }
  if (const int error = turnwriston('W')) return error;
  if (const int error = send_line(kVolcompOff, "SET_PAR VOLCOMP,0")) return error;
  if (link_state.can_fly)
    if (const int error = send_line(kFlyOff, "DISABLE FLY")) return error;
  link_state.flying = false;
  if (const int error = send_line(kSetting, "PRBRPT 0.0,0.0,0.0")) return error;
  NeedMoveCenter(true);
  return fplcounters(true);
}

int initialise_with_limits() {
  link_state.initialising = true;
  const int error = initialise();
  link_state.initialising = false;
  return error;
}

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

int enable_computer_control() {
  if (cv()->report_rate)
    if (const int error = fplcounters(true)) return error;
  if (const int error = DoJogButtons(kManualValues | kHitsOn | kDoneOn)) return error;
  if (const int error = CheckCtllinkError()) return error;
  if (cv()->wrist_off) {
    lprintf(0, "dc_enable: PH9 NEEDS HELP...\n");
    std::this_thread::sleep_for(std::chrono::seconds(2));
    wrist_check();
  }
  messclear();
  return 0;
}

int disable_computer_control() {
  if (const int error = DoJogButtons(kHitsOff | kDoneOff)) return error;
  return cv()->report_rate ? 0 : fplcounters(false);
}

int set_defaults() {
  PositionToContact(0);
  vtalk.AB[0] = vtalk.AB[1] = -1;
  int type = 0, model = 0;
  PromptForMDP = GETservotypemodel(type, model) == 6;
  NeedMoveCenter(true);
  return DoJogButtons(kHitsOff);
}

int ask(CommandTag tag, LinkAnswer answer, const char* name) {
  if (const int error = send_line(tag, "GETPOS")) return error;
  const int error = wait_for(0, answer);
  if (error) lprintf(0, "waitfor error - %s - v4\n", name);
  return error;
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
  if (const int error = turn_if_needed()) return error;
  if (!link_state.flying) return 0;
  if (const int error = send_line(kFlyOff, "DISABLE FLY")) return error;
  return send_line(kFlyOn, "ENABLE FLY");
}

int random_position(double out[9]) {
  static std::minstd_rand generator;
  std::uniform_real_distribution<double> place(0, 100), part(0.01, 1);
  const StatusSegment& status = *cv();
  double point[3], direction[3];
  for (int i = 0; i < 3; ++i) {
    point[i] = place(generator);
    direction[i] = part(generator);
  }
  const double length = std::hypot(direction[0], direction[1], direction[2]);
  for (double& component : direction) component /= length;
  a_mach2part(point, true, status.part_alignment, out);
  if (!status.inch)
    for (int i = 0; i < 3; ++i) out[i] *= kMmPerInch;
  a_mach2part(direction, false, status.part_alignment, out + 3);
  out[6] = status.tip.data.wrist[0];
  out[7] = status.tip.data.wrist[1];
  out[8] = vtalk.W;
  return kNewPosition;
}

class BrandController final : public MachineController {
 public:
  int FpxValTalk(int code) override;
  int GetNewCounter(double out[9]) override;
  int CheckPoints(int hits, int seconds) override { return wait_for_hits(hits, seconds); }
  int CheckCtllinkError() override { return take_link_error(); }
  int CanDoDCC(char ability) override;
  int GetMachineInfo(char ability) override;
  bool IsTTP() override { return cv()->tip.data.probetype >= 1; }
  bool FlyCapable() override { return link_state.can_fly; }
  int servo_kind() override { return link_state.servo_kind; }
  double GETservovalue(int index) override;
  void SETservovalue(int index, double value) override;
  int GETservotypemodel(int& type, int& model) override;
  void SETservotypemodel(int type, int model) override;
};

int BrandController::FpxValTalk(int code) {
  switch (code) {
    case CCONCOUNTERS:
      return fplcounters(true);
    case CCOFFCOUNTERS:
      return fplcounters(false);
    case CCVALAUTO:
      return valauto();
    case CCVALMANUAL:
      return valmanual(), 0;
    case CCRAWMOVE:
      return raw_move();
    case CCMACHMOVE:
    case CCFREEMOVE:
      return machine_move(true);
    case CCRELMOVE:
      return relative_move();
    case CCCIRCMOVE:
      return SaveMoveCenter(vtalk.center), 0;
    case CCREADCOUNTER:
      return read_position(valread);
    case CCSTARTSCAN:
      return DoScanManual();
    case CCUPDATEPROBE:
      vtalk.prbdia = cv()->tip.data.prbdia;
      return send_probeinfo(kSetting);
    case CCRDCNTRDELAY:
      return read_position(valreaddly);
    case CCMANWRIST:
      if (const int error = turn_if_needed()) return error;
      return manualwrist();
    case CCMOVEWRIST: {
      if (!wrist_check()) return 0;
      if (const int error = valread()) return error;
      int mode = kManualMode;
      if (const int error = GetValMode(mode)) return error;
      if (mode == kManualMode) to_machine(link_state.readmach, link_state.writemach);
      return twistwrist();
    }
    case CCSERVOECHO:
      return echo_text();
    case CCINIT:
      return initialise_with_limits();
    case CCUNINIT:
      printf("VRXQT7: CCUNINIT called\n");
      return sendit(kEndLink), 0;
    case CCONMEAS:
      return DoJogButtons(kManualValues | kHitsOn);
    case CCOFFMEAS:
      return DoJogButtons(kHitsOff);
    case CCSTARTSCANLPLINE:
      return DoScanLPLine();
    case CCVALWAIT:
      return movwait();
    case CCTABLEWRITE:
      return turn_table();
    case CCMEASMOVE:
      return measuring_move(false);
    case CCMEASMOVECIRC:
      return measuring_move(true);
    case CCCHANGEPROBE:
      return probetype(true);
    case CC_U9: {
      const int error = vtalk.wrist ? turnwriston('W') : turnwristoff();
      cv()->tip.data.wristtype = static_cast<int16_t>(vtalk.wrist);
      return error;
    }
    case CCINREAD:
      return ask(kReadInputs, kAnswerInputs, "CCINREAD");
    case CCOUTREAD:
      return ask(kReadOutputs, kAnswerOutputs, "CCOUTREAD");
    case CCOUTWRITE:
      if (const int error = vareladdnode(kSetting, kStartLine, "??outwrite")) return error;
      return addbytes('o', vtalk.outbytes, kAppendAndQueue);
    case CCKILLNOW:
      if (!without_controller()) cv()->kill_request = 1;
      return PutValMode(kManualMode);
    case CCALLMOVE:
      to_machine(vtalk.xyz, link_state.writemach);
      return alldrive();
    case CCMOVEDEFAULT:
      return send_defaults();
    case CCTOOLMOVE:
      return move_for_tool();
    case CCGO_ESTOP:
      return go_estop();
    case CCNO_ESTOP:
      return no_estop();
    case CCENABLEDONE:
      return DoJogButtons(kDoneOn);
    case CCDISABLEDONE:
      return DoJogButtons(kDoneOff);
    case CCTTPUPDATE:
      return usettpticks();
    case CCHRDUPDATE:
      return 0;
    case CCOFFPRINT:
      return DoJogButtons(kPrintsOff);
    case CCONPRINT:
      return DoJogButtons(kManualValues | kPrintsOn);
    case CCSERVOMODE:
      return set_servomode(false);
    case CCSAVESTARTWRIST:
      return SaveStartWrist(), 0;
    case CCSAVEENDWRIST:
      return SaveEndWrist(), 0;
    case CCINITDEFAULTS:
      return set_defaults();
    case CCDOPURGE:
      return DoPurge(0);
    case CCMESSCLEAR:
      return messclear(), 0;
    case CCDOPAUSE:
      return DoServoPause();
    case CCDOCONTINUE:
      return DoServoContinue(), 0;
    case CCDCC_ENABLE:
      return enable_computer_control();
    case CCDCC_DISABLE:
      return disable_computer_control();
    case CCSENDIDLE:
      return SendIdle(), 0;
    case CCSENDACTIVE:
      return SendActive(), 0;
    case CCDCC_ENABLEHIT:
      return DoJogButtons(kManualValues | kHitsOn);
    case CCRESETPB:
      return DoCtllinkResetPB(), 0;
    case CCFIRSTPREHIT:
      if (!link_state.flying)
        if (const int error = send_line(kReportPosition, "GETPOS")) return error;
      return machine_move(false);
    case CCENABLEFLY:
      return fly(true);
    case CCDISABLEFLY:
      return fly(false);
    default:
      return kErrBadRequest;
  }
}

int BrandController::GetNewCounter(double out[9]) {
  if (const int error = qt7::CheckCtllinkError()) {
    if (without_controller()) lprintf(0, "GetNewCounter +OFFLINE+ = %d\n", error);
    return error;
  }
  if (without_controller()) return random_position(out);
  CtlMsg event;
  const int code = get_anything(event);
  if (code == 0) return GetCounters(out);
  if (code != kNewHit && code != kPrintButton && code != kDoneButton) return code;
  const StatusSegment& status = *cv();
  a_mach2part(status.counter_xyz, true, status.part_alignment, out);
  if (status.inch)
    for (int i = 0; i < 3; ++i) out[i] /= kMmPerInch;
  if (code == kNewHit) a_mach2part(vtalk.ijk, false, status.part_alignment, out + 3);
  upcalls().FlyingProbe(vtalk.xyz, true, true);
  return code;
}

int BrandController::GetMachineInfo(char ability) {
  const bool moves_by_itself[] = {link_state.engaged, true, false, false, true, false, false};
  const int type = link_state.servo_type;
  switch (ability) {
    case 'C':
    case 'c':
      return IntConf(setting::kToolRack);
    case 'o':
      return IntConf(setting::kMachineUse);
    case 'O':
      return without_controller();
    case 'P':
      return cv()->tip.data.probetype;
    case 'p':
      return IntConf(setting::kProbeType);
    case 'T':
    case 't':
      return IntConf(setting::kRotaryTable);
    case 'w':
      return IntConf(setting::kMotorWrist);
    case 'W':
      return vtalk.wrist;
    case 'x':
      return type;
    case 'X':
      return type < 0 || type > 6 ? 0 : moves_by_itself[type] ? 1 : 3;
    default:
      return 0;
  }
}

int BrandController::CanDoDCC(char ability) {
  const int info = GetMachineInfo(ability);
  switch (ability) {
    case 'C':
    case 'c':
      return info ? 0 : kErrNoRack;
    case 'o':
    case 'O':
      return info ? kErrNoDcc : 0;
    case 'P':
    case 'p':
      return IsTTP() ? 0 : kErrNoTouchProbe;
    case 'T':
    case 't':
      return info == 1 ? 0 : info == 2 ? 2 : kErrNoTable;
    case 'w':
    case 'W':
      return info ? 0 : kErrNoWrist;
    case 'X':
      return info == 3 ? kErrNoDcc : 0;
    case 'x':
      return info == 0 ? 0 : GetMachineInfo('X') == 3 ? kErrNoDcc : 0;
    default:
      return 0;
  }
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
