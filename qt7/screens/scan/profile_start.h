// A scan is about to be learned. Where its scan program exists, the operator may run that one, add
// to it, or replace it.
#pragma once
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

int arg_acq(pcd& profile);  // 1 or an error

// The existing scan program has run, with this result.
void ExecAcqNext(int result);
void AppendAcqNext(int result);

}  // namespace qt7
