// Labels of ON_ERROR that lead a program back to the same error, which would go on for ever.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

void forget_failures();  // a run begins
void note_success(const Co& co);
// Whether the command has failed like this before, and nothing since can have helped it: nothing
// was counted, noted in a variable, read or asked for, nothing behind it was measured or reported,
// and the error would lead to the same label.
bool fails_for_ever(const Co& co, int result);

}  // namespace qt7
