// The second half of a double click, or of a key that bounces or is held, must not answer the next
// question, whose tick comes up under the pointer and with the focus.
#pragma once
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void question_answered();  // by the press that is being served

// Sees every event before the widgets do. True: it is dropped.
bool is_second_press(const XEvent&);

}  // namespace qt7
