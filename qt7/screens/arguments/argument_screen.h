// The screen on which the operator fills in the arguments of the record of AR: before a command is
// learned, and when a run finds one wrong or missing.
#pragma once
#include <cstdint>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

inline constexpr int kThrowAwayText = 227;  // the question before a command is given up

void AR_init();
int AR_hook(int32_t command, int result, int32_t& subscription);

int arg_manage(bool with_errors);  // 1, or why the screen can't show the record
void arg_popdown();
int pcd_fdget(pcd& record);  // 0, or the error of the first field that is refused

// OK for a button or key, behind which no macro stands that would take an error.
void accept_arguments();
// The operator gives the command up: its level ends, or the run that asked for it stops.
void give_up_command();

}  // namespace qt7
