// A command record in the log, for debug word "CO".
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

void PrintCo(const Co& co);
// A command that this system has no function for: named in the log, whatever is switched on.
int NotYet(const Co& co);
// The records that dbgprintf can show.
void register_dumps();

}  // namespace qt7
