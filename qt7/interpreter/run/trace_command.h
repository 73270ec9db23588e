// A command record in the log, for debug word "CO".
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

void PrintCo(const Co& co);
// The records that dbgprintf can show.
void register_dumps();

}  // namespace qt7
