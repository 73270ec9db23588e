// Labels of ON_ERROR that lead a program back to the same error, which would go on for ever.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

void forget_failures();  // a run begins
void note_success(const Co& co);
// Whether the command has failed like this before, and nothing since can have helped it: nothing
// was counted, read or asked for, and nothing behind it was measured or reported.
bool fails_for_ever(const Co& co, int result);

}  // namespace qt7
