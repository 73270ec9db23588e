#include "qt7/screens/scan/acquisition.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/screens/common/state_confirmation.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/measure/work_area.h"
#include "qt7/screens/scan/scan_error.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

constexpr int kAbortText = 227;
constexpr int kWithoutEscape = kStateWithoutMoves | kStateOk;

bool acquisition_ok = false;

int learn(int command, int32_t code, Interpret mode, const LearnedValues& values = {}) {
  pcd Dt;
  return do_pcd(Dt, kLearnMeasured, mode, command, code, values);
}

// Points

void scan_dispManage() {
  for (const MeasureButton button : {kMeasTip, kMeasHit, kMeasMove, kMeasRecall})
    show_measure_button(button, true);
  show_measure_button(kMeasSubs, false);
  geom_InitProbeComp();
}

int scan_dispTaken() {
  const int taken = PointsRequested + PointsInFile;
  show_hits_taken(taken);
  show_measure_button(kMeasClear, PointsRequested > 0);
  show_measure_button(kMeasOk, taken != 0);
  return 0;
}

// A scan may have more points than the hit buffer. Their commands are learned already.
void learn_point(LearnAction action) {
  if (learn_position_hit(action) || PointsRequested < kMaxHits / 2) return;
  if (NumberToBeReadPB() != PointsRequested) return;  // further touches wait to be counted
  if (const int error = WriteNSetPoint(0)) acq_error(*D1, error);
}

void acq_hit() { learn_point({ValuesFrom::kMeasured, InBuffer::kInsert, OnScreen::kTakePosition}); }
void acq_measresp() { learn_point(kLearnMeasured); }

// Leaving

// Unless putting back the machine's state has done it.
void give_up_scan() {
  if (GetDoSync() & kAbortProfile)
    if (const int error = SetDoSync(kAbortProfile)) mp(3, "give_up_scan: %d\n", error);
  forget_scan_backups();
}

void ask_to_restart(StateMode mode, int buttons) {
  const auto acq_reset_cmds = [](std::string_view answer) {
    if (answer == "esc") return meas_resume();
    meas_down();
    give_up_scan();
    int result = buf_del(kBufAcquisition);
    if (result >= 0) result = arg_entry(*D1, ARG_MACRO, "ok");
    if (result < 0) acq_error(*D1, result);
  };
  state_entry({"RESTART ACQ", kBufAcquisition, acq_reset_cmds, mode, buttons});
}

void ask_to_leave(int code, StateMode mode, int buttons) {
  const auto acq_esc_cmds = [code](std::string_view answer) {
    if (answer == "esc") return meas_resume();
    meas_down();
    give_up_scan();
    abort_macrofile(code);
  };
  const std::string text = GetTextPtr(kText20, kAbortText) + ' ' + GetProfType();
  state_entry({text, kMarkFirst, acq_esc_cmds, mode, buttons});
}

void acq_reset() { ask_to_restart(kAlwaysAsk, kStateEscape | kWithoutEscape); }
void acq_restart() { ask_to_restart(kAskWhenChanged, kWithoutEscape); }
void acq_esc() { ask_to_leave(kErrAborted, kAlwaysAsk, kStateEscape | kWithoutEscape); }

// The scan program is written at once, so that the macro's next command finds it.
int write_scan() {
  if (const int error = learn_screen_text(kBufScanStart)) return error;
  if (const int error = learn(cmd::kScan, op::kScanEnd, Interpret::kNothing)) return error;
  acquisition_ok = true;
  const int result = do_buffer(0);
  acquisition_ok = false;
  return result;
}

void acq_ok() {
  if (const int error = EEpcd_get(true))
    return error == kErrAborted ? void() : void(show_error(error));
  if (const int error = write_scan()) return acq_error(*D1, error);
  meas_down();
  leave_acquisition();
}

int end_scan_line() {
  pcd& scanning = *AR.record;
  const int error =
      do_pcd(scanning, kLearnRecord, Interpret::kNothing, scanning.major, scanning.minor);
  return error ? error : learn(cmd::kDone, op::kDone, Interpret::kRun);
}

}  // namespace

void register_acquisition() {
  set_acquisition_area({.chosen = [] { acquisition_ok = false; },
                        .dispManage = scan_dispManage,
                        .dispTaken = scan_dispTaken,
                        .esc = acq_esc,
                        .reset = acq_reset,
                        .clear = meas_clear,
                        .hit = acq_hit,
                        .ok = acq_ok,
                        .printresp = meas_printresp,
                        .measresp = acq_measresp,
                        .left = give_up_scan});
}

int arg_acq_learn() {
  const int opened = do_pcd(*D1, kLearnRecord, Interpret::kRun, D1->major, D1->minor);
  if (const int error = JustWarnings(opened)) return error;
  const LearnedValues name = {{ScanInfo.nominal_name.str()}, {}};
  if (const int error = learn(cmd::kScan, op::kScanStart, Interpret::kRun, name)) return error;
  return std::min(meas_entry("arg_acq"), 0);
}

void leave_acquisition() { D1->type& kFromMacro ? resume_macro(0) : void(pop_macrofile(0)); }

bool IsAcqOk() { return acquisition_ok && IsSCANNominalActive(); }

void acq_abort(int code) { ask_to_leave(code, kAskWhenChanged, kWithoutEscape); }

void acq_error(const pcd& record, int code) {
  the_macros().merr_set_pcd(record, code);
  acq_abort(code);
}

int LearnScanErrProc(int choice) {
  if (const int error = SetDoSync(choice)) return acq_error(*AR.record, error), 0;
  switch (choice) {
    case kRetryCommand:
    case kNextCommand:
    case kRestartScan:
      arg_ok();
      return 1;
    case kAbortScan:
      resume_macro(kErrAborted);
      return 0;
    case kEndScan:
      if (const int error = end_scan_line()) return resume_macro(error), 0;
      (void)arg_dobuf();  // its error has been shown
      return 0;
    case kAbortProfile:
      acq_abort(kErrAborted);
      return 0;
    case kRestartProfile:
      pop_macrofile(kErrAborted);
      acq_restart();
      return 0;
    case kAbortToArguments:
      arg_err();
      return 1;
    default:
      assertion_failed("scan_error", __LINE__);
  }
}

}  // namespace qt7
