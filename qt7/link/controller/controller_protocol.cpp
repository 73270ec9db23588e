#include "qt7/link/controller/controller_protocol.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <optional>
#include <random>
#include <thread>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/units.h"
#include "qt7/ipc/processes/doorbell.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/motion.h"
#include "qt7/link/controller/scan.h"
#include "qt7/link/controller/startup.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/link/jog_buttons.h"
#include "qt7/link/move_consent.h"
#include "qt7/link/move_start.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {
namespace {

int read_position(int (*read)()) {
  const int error = read();
  if (!error) std::copy_n(link_state.readmach, 3, vtalk.xyz);
  return error;
}

int go_to_target() {
  if (without_controller())
    if (const int stop = the_cad_model().FlyingProbe(vtalk.xyz, true, true)) return stop;
  return protocol().move_to(to_machine(vtalk.xyz));
}

int raw_move() {
  if (const int error = start_move()) return error;
  return protocol().move_to(vtalk.xyz);
}

int relative_move() {
  if (const int error = start_move()) return error;
  if (const int error = valread()) return error;
  constexpr double kSamePlace = 0.01;
  const Vec3 way = vtalk.xyz, here = link_state.readmach;
  const Vec3 from = std::exchange(interrupted_start.probe, std::nullopt).value_or(here);
  move_start.probe = from;
  machine_stood.probe = interrupted_start.returns ? here : from;
  if (interrupted_start.returns && length(from - here) > kSamePlace) {
    move_start.returns = true;  // a stop on this way leaves it to be made
    from.copy_to(vtalk.xyz);
    if (const int error = go_to_target()) return error;
    if (const int error = movwait()) return error;
    move_start.returns = false;
  }
  (from + way).copy_to(vtalk.xyz);
  return go_to_target();
}

int move_wrist() {
  if (!wrist_check()) return 0;
  if (const int error = valread()) return error;
  int mode = kManualMode;
  if (const int error = GetValMode(mode)) return error;
  if (mode == kManualMode) to_machine(link_state.readmach).copy_to(link_state.writemach);
  return twistwrist();
}

int switch_wrist() {
  if (const int error = vtalk.wrist ? turnwriston('W') : turnwristoff()) return error;
  cv()->tip.data.wristtype = static_cast<int16_t>(vtalk.wrist);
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
  const int error = the_move_consent().UpdateExternalTable(angle);
  InValtalk = serving;
  if (error) return error;
  status.counter_table = status.table_angle = status.commanded_table_angle = vtalk.W = angle;
  if (const int failed = protocol().say(Phrase::kTableWasTurned)) return failed;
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

int initialise_with_limits() {
  link_state.initialising = true;
  const int error = protocol().initialise();
  link_state.initialising = false;
  if (!error) allow_link_restart();
  return error;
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
  forget_wrist_position();
  int type = 0, model = 0;
  PromptForMDP = GETservotypemodel(type, model) == 6;
  NeedMoveCenter(true);
  return DoJogButtons(kHitsOff);
}

// The line that switched the probe on again may be among those that are dropped.
int purge() {
  if (link_is_lost()) return messclear(), ResetAll(), PutValMode(kManualMode);
  if (const int error = protocol().DoPurge(0)) return error;
  return probe_is_owed() && !link_is_lost() ? protocol().say(Phrase::kProbeType) : 0;
}

int ask(Phrase question, LinkAnswer answer, const char* name) {
  if (const int error = drop_late_answers()) return error;
  if (const int error = protocol().say(question)) return error;
  const int error = wait_for(0, answer);
  if (error) lprintf(0, "waitfor error - %s - v4\n", name);
  return error;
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

}  // namespace

int DoJogButtons(unsigned buttons) {
  if (buttons & kManualValues)
    if (const int error = valmanual()) return error;
  return protocol().switch_buttons(buttons);
}

int start_move() {
  if (const int error = turn_if_needed()) return error;
  return valauto();
}

int machine_move() {
  if (const int action = the_station().CheckForAction("FpxValTalk")) return action;
  if (const int error = start_move()) return error;
  return go_to_target();
}

int PutOfflinePoint(const char* caller) {
  if (const int error = CheckCtllinkError()) {
    lprintf(0, "%s +OFFLINE+ = %d\n", caller, error);
    return error;
  }
  SetPoint hit;
  std::copy_n(vtalk.xyz, 3, hit.xyz);
  std::copy_n(vtalk.ijk, 3, hit.ijk);
  hit.table_angle = vtalk.W;
  hit.tip_address = cv()->tip.data.rbyteoffset;
  lprintf(trace::kPoints, "%s: %lf %lf %lf\n", caller, hit.xyz[0], hit.xyz[1], hit.xyz[2]);
  if (const int error = PutPoint(hit)) return error;
  return the_cad_model().FlyingProbe(vtalk.xyz, true, true);
}

int ControllerProtocol::FpxValTalk(ControllerCode code) {
  if (const int error = restore_link_for(code)) return error;
  switch (code) {
    case CCONCOUNTERS:
      return fplcounters(true);
    case CCOFFCOUNTERS:
      return fplcounters(false);
    case CCVALAUTO:
      return valauto();
    case CCVALMANUAL:
      return valmanual();
    case CCRAWMOVE:
      return raw_move();
    case CCMACHMOVE:
    case CCFREEMOVE:
      return machine_move();
    case CCRELMOVE:
      return relative_move();
    case CCCIRCMOVE:
      return circular_move();
    case CCREADCOUNTER:
      return read_position(valread);
    case CCSTARTSCAN:
      return DoScanManual();
    case CCUPDATEPROBE:
      vtalk.prbdia = cv()->tip.data.prbdia;
      return say(Phrase::kProbeDiameter);
    case CCRDCNTRDELAY:
      return read_position(valreaddly);
    case CCMANWRIST:
      if (const int error = turn_if_needed()) return error;
      return manualwrist();
    case CCMOVEWRIST:
      return move_wrist();
    case CCSERVOECHO:
      return say(Phrase::kEcho);
    case CCINIT:
      return initialise_with_limits();
    case CCUNINIT:
      return reset_link_watch(), uninitialise(), 0;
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
    case CC_U9:
      return switch_wrist();
    case CCINREAD:
      return ask(Phrase::kReadInputs, kAnswerInputs, "CCINREAD");
    case CCOUTREAD:
      return ask(Phrase::kReadOutputs, kAnswerOutputs, "CCOUTREAD");
    case CCOUTWRITE:
      return say(Phrase::kWriteOutputs);
    case CCKILLNOW:
      if (!without_controller()) cv()->kill_request = 1;
      ring_doorbell(kLinkProcess);
      settings_may_be_lost();
      return PutValMode(kManualMode);
    case CCALLMOVE:
      return alldrive();
    case CCMOVEDEFAULT:
      return send_defaults();
    case CCTOOLMOVE:
      if (const int error = turn_if_needed()) return error;
      return say(Phrase::kToolMove);
    case CCGO_ESTOP:
      return go_estop();
    case CCNO_ESTOP:
      return no_estop();
    case CCENABLEDONE:
      return DoJogButtons(kDoneOn);
    case CCDISABLEDONE:
      return DoJogButtons(kDoneOff);
    case CCTTPUPDATE:
      return say(Phrase::kTouchProbeTicks);
    case CCHRDUPDATE:
      return say(Phrase::kHardProbeTicks);
    case CCOFFPRINT:
      return DoJogButtons(kPrintsOff);
    case CCONPRINT:
      return DoJogButtons(kManualValues | kPrintsOn);
    case CCSERVOMODE:
      return set_servomode(false);
    case CCSAVESTARTWRIST:
      return SaveStartWrist();
    case CCSAVEENDWRIST:
      return SaveEndWrist(), 0;
    case CCINITDEFAULTS:
      return set_defaults();
    case CCDOPURGE:
      return purge();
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
      return first_approach();
    case CCENABLEFLY:
      return say(Phrase::kFlyOn);
    case CCDISABLEFLY:
      return say(Phrase::kFlyOff);
  }
  return kErrBadRequest;  // no default above, so that the compiler misses a new request
}

int ControllerProtocol::GetNewCounter(double out[9]) {
  if (const int error = qt7::CheckCtllinkError()) {
    if (without_controller()) lprintf(0, "GetNewCounter +OFFLINE+ = %d\n", error);
    return error;
  }
  if (without_controller()) return random_position(out);
  CtlMsg event;
  const int code = get_anything(event);
  if (code == 0) return GetCounters(out);
  if (code == kAnswerServoError && !link_state.leaves_errors) return take_servo_error();
  if (code != kNewHit && code != kPrintButton && code != kDoneButton) return code;
  const StatusSegment& status = *cv();
  a_mach2part(status.counter_xyz, true, status.part_alignment, out);
  if (status.inch)
    for (int i = 0; i < 3; ++i) out[i] /= kMmPerInch;
  if (code == kNewHit) a_mach2part(vtalk.ijk, false, status.part_alignment, out + 3);
  if (const int stop = the_cad_model().FlyingProbe(vtalk.xyz, true, true)) return stop;
  return code;
}

int ControllerProtocol::GetMachineInfo(char ability) {
  const bool moves_by_itself[] = {link_state.engaged, true, false, false, true, false, false};
  int type = 0, model = 0;
  type = GETservotypemodel(type, model);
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

int ControllerProtocol::CanDoDCC(char ability) {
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

int ControllerProtocol::CheckPoints(int hits, int seconds) { return wait_for_hits(hits, seconds); }
int ControllerProtocol::CheckCtllinkError() { return take_link_error(); }
bool ControllerProtocol::FlyCapable() { return link_state.can_fly; }
int ControllerProtocol::servo_kind() { return link_state.servo_kind; }

}  // namespace qt7
