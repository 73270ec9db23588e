// The points of a scan are taken on the measure screen, until OK ends the scan program and has it
// written. On every other way out the scan files stay as they were.
#pragma once
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

void register_acquisition();

// Learns the profile command of D1 and a new scan program for it. 0 or an error.
[[nodiscard]] int arg_acq_learn();
void leave_acquisition();  // the scan is done: its macro goes on, or its level ends
bool IsAcqOk();            // the scan is complete, and waits to be written

void acq_abort(int code);  // the macro that began the scan ends with the code
void acq_error(const pcd& record, int code);

// Carries out a choice of the scan's recovery for the command of the argument screen. 1: that
// screen goes on, 0: the macro does.
int LearnScanErrProc(int choice);

}  // namespace qt7
