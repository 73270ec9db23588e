#include "qt7/screens/automatic/scan_progress.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/link/controller.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/machine_state.h"
#include "qt7/screens/automatic/auto_window.h"
#include "qt7/screens/run/scan_screens.h"

namespace qt7 {
namespace {

void scan_button(AutoButton button) {
  if (button == kAutoPause) WaitSet("scancmds_pause", kAskPause, false);
  if (button == kAutoOk) WaitSet("SCAN:OK", kScanDone, false);
}

int begin_scan(std::string_view name) {
  if (const int error = CheckMDP(0, true, kForCommand, name)) return error;
  return the_scan_screens().ScanExecStart() ? kOk : kErrAborted;
}

// by_hand: it lasts until the operator ends it.
int scan_manage(bool by_hand) {
  const int result = auto_popup(
      {.name = "scan_manage",
       .text = by_hand ? "Scanning in Progress\nPress DONE to End" : "Scanning in Progress",
       .buttons = kAutoPause | (by_hand ? +kAutoOk : 0u),
       .act = scan_button,
       .hits = kMeasuringOn,
       .moves = true,
       .escape_key = by_hand ? kAutoOk : kAutoPause});
  return result < 0 ? result : kOk;
}

}  // namespace

int scan_entry() {
  static pcd Dt;
  pcd& record = *AR.record;
  if (const int error = begin_scan(varlate_get(record, 0))) return error;
  const BusyScope busy("scan_progress");
  auto_title(record);
  int result = scan_manage(WriteManual() || record.minor == op::kScanManual);
  if (result == kOk)
    result = do_pcd(record, {ValuesFrom::kFields, InBuffer::kInsert, OnScreen::kUpdate},
                    Interpret::kRunOnMachine, record.major, record.minor);
  if (result == kOk) result = do_pcd(Dt, kLearnMeasured, Interpret::kRun, cmd::kDone, op::kDone);
  // The record of DONE/ doesn't know whether a macro waits.
  if (result == kOk) Dt.type |= record.type & kFromMacro, AR.record = &Dt;
  auto_down();
  return result;
}

int xscan_entry(std::string_view title) {
  if (const int error = begin_scan({})) return error;
  const BusyScope busy("xscan_progress");
  auto_title(std::string(title));
  int result = scan_manage(true);
  if (result == kOk) result = fpxvaltalk(CCSTARTSCAN);
  auto_down();
  return result;
}

bool arg_scanerr() {
  const int option = the_scan_screens().GetScanErrOption();
  if (option) (void)the_scan_screens().LearnScanErrProc(option);
  return option != 0;
}

}  // namespace qt7
