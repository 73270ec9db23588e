// How a scan goes on after an error: the operator chooses, and programs, files and hits are brought
// in step with that choice.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

enum ScanRecovery : int {  // bits of the valid choices
  kRetryCommand = 1,
  kNextCommand = 2,
  kAbortScan = 4,
  kRestartScan = 8,
  kEndScan = 16,
  kAbortProfile = 32,
  kRestartProfile = 64,
  kAbortToArguments = 128
};
extern int ScanSyncErr;  // the choice being applied, 0 for none

enum ScanModeKind { kNotActive = 0, SM_LEARN = 1, SM_APPEND = 2, SM_EXECUTE = 3 };
ScanModeKind GetScanMode();

// After an error that the program handles itself: the scan is left, with nothing written.
[[nodiscard]] int give_up_scan();
[[nodiscard]] int drop_awaited_hits();  // those that have come are kept

int ScanErrRecOptions();         // the valid choices; 0 without a scan
int DoSync(Co& co, int choice);  // co: the command to go on with. Choice 0 gives the recovery up

}  // namespace qt7
