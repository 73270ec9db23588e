#include "qt7/measure/machine_state.h"

#include <cstring>
#include <span>
#include <utility>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/link/move_consent.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/qualification.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/roles/measuring.h"

namespace qt7 {

namespace {

uint8_t QualSetup[sizeof MachineStateRec::QualSetup];

template <typename Block>
bool same(const Block& a, const Block& b) {
  return std::memcmp(&a, &b, sizeof a) == 0;
}

// Takes over the new value; whether it differed.
template <typename Block>
bool take(Block& saved, const Block& current) {
  if (same(saved, current)) return false;
  std::memcpy(&saved, &current, sizeof saved);
  return true;
}

bool same_tip(const TipBlock& a, const TipBlock& b) {
  return a.file_name == b.file_name && a.data.rname == b.data.rname &&
         same_wrist(a.data.wrist, b.data.wrist);
}

// The wrist may have been turned since the tip was chosen. Only the controller knows.
void take_live_wrist(TipBlock& tip) {
  const StatusSegment& status = *cv();
  if (without_controller() || CanDoDCC('o') != 0) return;
  const double live[] = {status.counter_a, status.counter_b};
  for (int i = 0; i < 2; ++i)
    if (tip.data.wrist[i] != live[i]) vtalk.AB[i] = tip.data.wrist[i] = live[i];
}

int tip_changes(TipBlock& saved, const TipBlock& current) {
  const bool other_tip = !same_tip(saved, current);
  const bool other_probe = saved.data.probetype != current.data.probetype;
  if (!take(saved, current)) return 0;
  if (other_tip) return kAskedChange | kTipChange;
  return other_probe ? kProbeTypeChange : kSilentChange;
}

std::string text20(int number) {
  std::string text;
  GetTextStr(kText20, number, text);
  return text;
}

std::string difference_lines(const MachineStateRec& saved) {
  enum { kTitle = 17, kAsk, kFile = 21, kTip, kTable, kStandardPlane, kPlane, kProbe };
  constexpr int kFirstProbeWord = 259;
  std::string lines = text20(kTitle) + '\n';
  if (saved.changed & kAskedChange) lines += text20(kAsk) + '\n';
  lines += '\n';
  const auto add = [&](int text, std::string_view value) {
    lines += text20(text) + ' ' + std::string(value) + '\n';
  };
  if (saved.changed & kProbeTypeChange)
    add(kProbe, GetSwitch(kFirstProbeWord + saved.tip.data.probetype));
  if (saved.changed & kTipChange) {
    if (!saved.tip.file_name.empty()) add(kFile, saved.tip.file_name);
    add(kTip, saved.tip.data.rname);
  }
  if (saved.changed & kTableChange)
    add(kTable, format_text("%.*lf", static_cast<int>(cv()->table_decimals), saved.table_angle));
  if (saved.changed & kStandardPlaneChange)
    add(kStandardPlane, StandList[saved.standard_plane].name);
  if (saved.changed & kReferencePlaneChange) add(kPlane, saved.refpl.name);
  return lines;
}

// One of the part's own planes may have turned with its alignment since.
void put_back(const FeatureRec& work_plane) {
  constexpr int kStandardPlanes = 3;
  Misc.refpl = work_plane;
  for (const FeatureRec& plane : std::span(StandList).first(kStandardPlanes))
    if (plane.name == work_plane.name && dot(plane.ijk, work_plane.ijk) > 0) Misc.refpl = plane;
}

void put_back_standard_plane(int32_t plane) {
  Tolerance.stdplane = plane;
  (void)UpdateStdPlane(plane);
}

void put_back(const TipBlock& tip) {
  cv()->tip = tip;
  tip_StandList(kProbeValues);
}

int restore_tip(MachineStateRec& state) {
  put_back(state.tip);
  if (vtalk.probetype != state.tip.data.probetype) {
    vtalk.probetype = state.tip.data.probetype;
    if (const int error = request(CCCHANGEPROBE)) return error;
  }
  return request(CCMOVEWRIST);
}

int restore_table(const MachineStateRec& state) {
  vtalk.W = state.table_angle;
  vtalk.tabmode = 0;
  return request(CCTABLEWRITE);
}

void restore_modes(const MachineStateRec& state) {
  Misc.msystem = state.msystem;
  Misc.autostate = state.autostate;
  Misc.manordcc = state.manordcc;
}

void restore_silently(const MachineStateRec& state) {
  restore_modes(state);
  // While the former tip still has to be fetched, the hits are those of the present one.
  if (!(state.changed & (kTipChange | kProbeTypeChange))) put_back(state.tip);
  if (!cv()->tip.firstqual) tip_qualsetup(kForgetReference);
  std::memcpy(QualSetup, state.QualSetup, sizeof QualSetup);
}

bool can_measure_by_itself() { return CanDoDCC('X') == 0 && CanDoDCC('P') == 0; }

}  // namespace

bool SaveNewState(MachineStateRec* state) {
  if (!state || state->in_use) return false;
  StatusSegment& status = *cv();
  take_live_wrist(status.tip);
  int& changed = state->changed;
  changed = tip_changes(state->tip, status.tip);
  if (take(state->table_angle, status.table_angle)) changed |= kAskedChange | kTableChange;
  if (take(state->standard_plane, Tolerance.stdplane)) changed |= kStandardPlaneChange;
  // One that was measured again under its name is nothing to ask about.
  if (!(state->refpl.name == Misc.refpl.name)) changed |= kReferencePlaneChange;
  const bool other_place = take(state->refpl, Misc.refpl);
  bool silent = take(state->msystem, Misc.msystem);
  silent |= take(state->autostate, Misc.autostate);
  silent |= take(state->manordcc, Misc.manordcc);
  silent |= take(state->QualSetup, QualSetup);
  if (silent) changed |= kSilentChange;
  return changed != 0 || other_place;
}

int CheckOldState(MachineStateRec* state, std::string& differences) {
  differences.clear();
  if (!state || state->in_use) return 0;
  MachineStateRec current = *state;
  SaveNewState(&current);
  state->changed = current.changed;
  if (state->changed != 0 && state->changed != kSilentChange)
    differences = difference_lines(*state);
  return state->changed;
}

int RestoreOldState(MachineStateRec* state, bool move) {
  if (!state || state->in_use || state->changed == 0) return 0;
  int32_t& changed = state->changed;
  if (move && (changed & (kTipChange | kProbeTypeChange))) {
    if (const int error = restore_tip(*state)) return error;
    changed &= ~(kTipChange | kProbeTypeChange);
  }
  if (move && (changed & kTableChange)) {
    if (const int error = restore_table(*state)) return error;
    changed &= ~kTableChange;
  }
  if (move) changed &= ~kAskedChange;
  if (changed & kStandardPlaneChange) put_back_standard_plane(state->standard_plane);
  if (changed & kReferencePlaneChange) put_back(state->refpl);
  if (changed & kSilentChange) restore_silently(*state);
  changed &= ~(kStandardPlaneChange | kReferencePlaneChange | kSilentChange);
  return StartErrorRecovery(kKeepController);
}

void restore_settings(const MachineStateRec& state) {
  put_back_standard_plane(state.standard_plane);
  put_back(state.refpl);
  restore_modes(state);
}

bool stands_as_in(const MachineStateRec& state) {
  MachineStateRec current = state;
  SaveNewState(&current);
  return same_wrist(state.tip.data.wrist, current.tip.data.wrist) &&
         state.table_angle == current.table_angle &&
         state.tip.data.probetype == current.tip.data.probetype;
}

bool has_tip_and_table_of(const MachineStateRec& state) {
  MachineStateRec current = state;
  SaveNewState(&current);
  return same(state.tip, current.tip) && state.table_angle == current.table_angle;
}

bool WriteManual() { return !the_measuring().ForceDccIn321() && Misc.manordcc == 0; }
bool AutoState(int32_t) { return Misc.autostate && !WriteManual(); }
bool AutoExec() { return Misc.autoexec; }

bool MustFakeDCCInLearn() {
  return !without_controller() && learning() && !can_measure_by_itself();
}

bool DoAManualCmd() {
  const bool executing = cv()->LearnMode & kExecuteMode;
  bool manual = (!without_controller() || executing) && !can_measure_by_itself();
  if (!manual) manual = IsSCANNominalActive() && !learning() && Misc.manordcc == 0;
  constexpr int kLearnScreens = kParseLine | kExecute | kCallHandler;
  if (!manual || GuiInterFlag != kLearnScreens) return manual;
  the_move_consent().PromptForDCC(false);
  return false;
}

bool ArgState(int flags, int argument_record) {
  enum { kAlways = 0x1, kForScreen = 0x2, kWithoutLearned = 0x4 };
  if (flags & kAlways) return true;
  const ArgRec* argument = GetArgRec(argument_record);
  if (!argument) return false;
  const bool capable = CanDoDCC(argument->capability) == 0;
  switch (argument->learn_letter) {
    case 'D':
      return (flags & kForScreen) && !WriteManual() && Misc.autostate && capable;
    case 'E':
      return !(flags & kWithoutLearned);
    case 'Y':
      return false;
    default:
      return !(flags & kForScreen) || capable;
  }
}

int StartErrorRecovery(int flags) {
  if (!(flags & kKeepController)) (void)request(CCDOPURGE);
  abandon_qualification();
  if (CurFeat.comm_opt_num == op::kGeomSetpoint) DropSetPoint();
  sm.SavedRef = {};
  ResetMDP();
  return 0;
}

void give_up_feature() {
  if (std::exchange(Misc.donepending, 0)) (void)StartErrorRecovery(kKeepController);
}

}  // namespace qt7
