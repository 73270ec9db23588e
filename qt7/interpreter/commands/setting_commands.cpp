#include "qt7/interpreter/commands/setting_commands.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/processes/system_sleep.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/frame.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/program_view.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr int kVarel = 3;

int request(ControllerCode code) { return fpxvaltalk(code); }

// PROBE/DIAMETER
int N_1000(Co& co, int) {
  double diameter = 0;
  if (const int error = GetDoubleNull(co, 0, kLength, 0, diameter)) return error;
  tip_diameter(diameter);
  the_argument_defaults().SaveArgDefD(diameter, kLength, kRememberedBallDiameter);
  return 0;
}

// PROBE/STATE
int N_1001(Co& co, int) {
  constexpr int32_t kOff[] = {16, 16, 16, 16, 16}, kOn[] = {5, 32, 5, 5, 5};
  const int state = co.ar[0].u.i;
  if (state != 0 && state != 1) return kErrBadRequest;
  constexpr int kAlwaysHeedsProbe = 1642;
  if (!state && !without_controller() && servo_kind() == kVarel) remark_on(co, kAlwaysHeedsProbe);
  for (int i = 0; i < 5; ++i) vtalk.probe_state[i] = state ? kOn[i] : kOff[i];
  const int error = request(CCMOVEDEFAULT);
  if (error == 0) program_settings().ProbeStateFlag = state;
  return error;
}

int32_t probe_type(int32_t argument) {
  return argument == 2 && servo_kind() != kVarel ? 1 : argument;
}

// A value that the controller refuses is taken back.
int send_word(Co& co, int slot, int32_t& word, int32_t value, ControllerCode code) {
  const int32_t before = word;
  word = value;
  const int error = request(code);
  if (error) word = before;
  return error ? mark_argument(co, slot, error) : 0;
}

// Nobody knows whether the controller has switched, so it is told again before the next move.
int change_probe(Co& co, int32_t type) {
  const int error = send_word(co, 0, vtalk.probetype, type, CCCHANGEPROBE);
  if (error) {
    cv()->tip.data.probetype = static_cast<int16_t>(vtalk.probetype);
    probe_is_owed() = true;
    settings_may_be_lost();
  }
  return error;
}

// PROBE/TYPE
int N_1002(Co& co, int) { return change_probe(co, probe_type(co.ar[0].u.i)); }

// PROBE/COMPENSATE
int N_1003(Co& co, int) {
  tip_compensate(co.ar[0].u.i != 0);
  return 0;
}

// PROBE/OFFSETS
int N_1004(Co& co, int) {
  double offsets[3];
  for (int i = 0; i < 3; ++i)
    if (const int error = GetDoubleNull(co, i, kLength, 0, offsets[i])) return error;
  tip_offsets(offsets);
  return 0;
}

// UNITS/MM and UNITS/INCH
int N_1100(Co& co, int) {
  cv()->inch = co.comm_opt_num == op::kUnitsInch;
  cv()->units_changed = 1;
  return 0;
}

// UNITS/ANGLE
int N_1102(Co& co, int) {
  take_given(co, 0, cv()->angle_format);
  take_given(co, 1, cv()->second_angle_format);
  cv()->units_changed = 1;
  return 0;
}

// SETUP/MOTION: speeds and accelerations are percentages of what the machine can do.
int N_1200(Co& co, int) {
  struct Percentage {
    int slot;
    int brand_parameter, parameter;  // the machine's limit
    MotionSet* first;
    int32_t MotionSet::*value;
    int reserved;  // entry of the set-up group that shows it
    double share = 0;
  } percentages[] = {{0, -1, 44, &vtalk.motion[0], &MotionSet::speed, 0},
                     {1, 7, 44, &vtalk.motion[1], &MotionSet::speed, 1},
                     {2, -8, 20, &vtalk.motion[0], &MotionSet::acceleration, 2},
                     {5, 4, 69, &vtalk.motion[4], &MotionSet::speed, 5},
                     {6, 11, 70, &vtalk.motion[4], &MotionSet::acceleration, 6}};
  const bool brand = servo_kind() == kVarel;
  const auto limit = [&](const Percentage& p) {
    return (brand ? 1000.0 : 1.0) * GETservovalue(brand ? p.brand_parameter : p.parameter);
  };
  for (Percentage& p : percentages) {
    // At a desk the machine's limits may be unknown.
    const double now = limit(p) > 0 ? p.first->*p.value / limit(p) : 0;
    if (const int error = GetDoubleNull(co, p.slot, kPercent, now, p.share)) return error;
    const char moved = p.first == &vtalk.motion[4] ? 'T' : 'x';  // the table or the axes
    if (CanDoDCC(moved) == 0 && now > 0 && whole_number(p.share * limit(p)) <= 0)
      return mark_argument(co, p.slot, kErrBelowRange);  // a move would never end
  }
  double prehit = 0, retract = 0, search = 0;
  if (const int error = GetDoubleNull(co, 3, kLength, vtalk.prehit, prehit)) return error;
  if (CanDoDCC('x') == 0 && !(prehit > 0)) {  // the probe would come to the surface at full speed
    constexpr int kDistanceStays = 1643;
    remark_on(co, kDistanceStays);
    prehit = vtalk.prehit;
  }
  if (const int error = GetDoubleNull(co, 4, kLength, vtalk.retract, retract)) return error;
  if (const int error = GetDoubleNull(co, 7, kNoUnit, vtalk.searchfactor, search)) return error;

  int32_t value[5];
  for (int i = 0; i < 5; ++i) {
    value[i] = whole_number(percentages[i].share * limit(percentages[i]));
    UpdateRsvDOUBLE(kRsvSetup, percentages[i].reserved, percentages[i].share);
  }
  for (const int set : {0, 2, 3, 5, 6}) vtalk.motion[set].speed = value[0];
  vtalk.motion[1].speed = value[1];
  for (const int set : {0, 1, 2, 3, 5, 6}) vtalk.motion[set].acceleration = value[2];
  vtalk.motion[4].speed = value[3];
  vtalk.motion[4].acceleration = value[4];
  vtalk.prehit = prehit;
  vtalk.retract = retract;
  vtalk.searchfactor = search;
  for (const Percentage& p : percentages)
    the_argument_defaults().SaveArgDefD(p.share, kPercent, p.slot);
  the_argument_defaults().SaveArgDefD(prehit, kLength, kRememberedDistanceBefore);
  the_argument_defaults().SaveArgDefD(retract, kLength, kRememberedDistanceAfter);
  the_argument_defaults().SaveArgDefD(search, kNoUnit, kRememberedSearchFactor);
  return request(CCMOVEDEFAULT);
}

// SETUP/DEFAULT
int N_1201(Co& co, int) {
  ProgramSettings& settings = program_settings();
  if (int32_t on; take_given(co, 0, on)) settings.nofreeride = !on;
  if (int32_t on; take_given(co, 1, on)) vtalk.noretract = !on;
  take_given(co, 2, Misc.autoexec);
  take_given(co, 3, Misc.flatness);
  take_given(co, 4, settings.MiscSort);
  take_given(co, 5, settings.PrintLLF);
  take_given(co, 6, settings.PrintSCAN[0]);
  take_given(co, 7, settings.PrintSCAN[1]);
  take_given(co, 8, settings.WritePLOTtoLLF);
  take_given(co, 9, settings.WritePLOTtoMETA);
  vtalk.retracted = 0;
  return 0;
}

// The program's blocks appear or vanish; the run goes on where it was.
int change_view_blocks(bool shown) {
  if (ViewBlockRTL == shown) return 0;
  ViewBlockRTL = shown;
  if (!(XdvPassthru & kExecuteProgram)) return 0;
  std::array<int64_t, kSections> positions;
  if (const int error = GetAllPosRTL(positions)) return error;
  if (const int error = RestoreAllBlocksRTL()) return error;
  the_program_view().SubLevelInc();
  return SetAllPosRTL(positions);
}

// SETUP/DEVICE
int N_1204(Co& co, int) {
  if (int32_t divisor; take_given(co, 0, divisor)) {
    if (divisor) vtalk.rep_rate = 100 / divisor;
    if (const int error = request(divisor ? CCONCOUNTERS : CCOFFCOUNTERS))
      return mark_argument(co, 0, error);
  }
  if (int32_t allowed; take_given(co, 1, allowed)) the_station().SetCanDoAPause(allowed != 0);
  if (int32_t blocks; take_given(co, 2, blocks))
    if (const int error = change_view_blocks(blocks != 0)) return mark_argument(co, 2, error);
  return 0;
}

// SETUP/MEASUREMENT
int N_1205(Co& co, int) {
  if (const int error = request(CCVALMANUAL)) return error;
  if (int32_t automatic; take_given(co, 0, automatic)) {
    const bool forced = the_measuring().ForceDccIn321();
    if (forced && !automatic && learning())
      return mark_argument(co, 0, as_warning(kErrAlignmentNeedsDcc));
    Misc.manordcc = static_cast<uint8_t>(forced ? 1 : automatic);
  }
  take_given(co, 1, Misc.autostate);
  return 0;
}

// SETUP/PROBE
int N_1206(Co& co, int) {
  if (int32_t type; take_given(co, 0, type))
    if (const int error = change_probe(co, probe_type(type))) return error;
  if (int32_t wrist; take_given(co, 1, wrist)) {
    if (const int error = send_word(co, 1, vtalk.wrist, wrist, CC_U9)) return error;
    the_frame().SetHWbWrist(wrist);
  }
  return 0;
}

// SETUP/OPTION
int N_1207(Co& co, int) {
  take_given(co, 0, Misc.flatness);
  return 0;
}

// SETUP/PREHIT
int N_1208(Co& co, int) {
  OverridePrehit = 0;
  for (int i = 0; i < 4; ++i)
    if (int32_t on; take_given(co, i, on) && on) OverridePrehit |= 1 << i;
  return 0;
}

// SYSTEM/2D and SYSTEM/3D
int N_1401(Co& co, int) {
  Misc.msystem = co.comm_opt_num == op::kSystem3d;
  return 0;
}

// ENDOF/PROGRAM
int N_3301(Co&, int) {
  if (learning() && SubLevel > 0) return kErrNoPartProgram;
  while (SubLevel > 0)
    if (const int error = CloseSub(kWriteLevelText)) return error;
  if (cv()->LearnMode == kExecuteMode) DoSysconfedFormFeeds("ENDOF/PRO", 0, kEndOfProgramFeed);
  int result = 0;
  if (FlyCapable() && request(CCDISABLEFLY)) result = 1;
  const int waited = request(CCVALWAIT);
  const int manual = waited ? waited : request(CCVALMANUAL);
  if (manual)
    result = manual;
  else if (const int lost = CloseFileTable())
    result = lost;
  if (const int lost = learning() ? 0 : CloseMultBuffer(); lost && result == 0) result = lost;
  // The program has ended whether the operator leaves its plot with OK or with Escape.
  if (the_plot_view().CloseDraw(false) == kErrWrite && result == 0) result = kErrWrite;
  return result;
}

// PROGRAM/PAUSE
int N_6101(Co& co, int) {
  if (learning()) return 0;
  std::string text;
  if (co.ar[0].ArgError == 0) {
    if (const int error = GetStringArg(co, 0, text)) return mark_argument(co, 0, error);
    text += "\n\n";
  }
  std::string go_on;
  GetTextStr(kText80, without_controller() ? 7 : 8, go_on);
  return wait_for_operator(Driving::kAsAsked,
                           [&] { return the_run_display().UpdatePause(text + go_on); });
}

// PROGRAM/DELAY
int N_6102(Co& co, int) { return SystemSleep("PROGRAM/DELAY;", co.ar[0].u.i, false); }

}  // namespace

ProgramSettings& program_settings() {
  static ProgramSettings settings;
  return settings;
}

void register_setting_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kProbeDiameter, N_1000},   {op::kProbeState, N_1001},   {op::kProbeType, N_1002},
      {op::kProbeCompensate, N_1003}, {op::kProbeOffsets, N_1004}, {op::kUnitsMm, N_1100},
      {op::kUnitsInch, N_1100},       {op::kUnitsAngle, N_1102},   {op::kSetupMotion, N_1200},
      {op::kSetupDefault, N_1201},    {op::kSetupDevice, N_1204},  {op::kSetupMeasurement, N_1205},
      {op::kSetupProbe, N_1206},      {op::kSetupOption, N_1207},  {op::kSetupPrehit, N_1208},
      {op::kSystem2d, N_1401},        {op::kSystem3d, N_1401},     {op::kEndofProgram, N_3301},
      {op::kProgramPause, N_6101},    {op::kProgramDelay, N_6102}};
  add_handlers(kRows);
}

}  // namespace qt7
