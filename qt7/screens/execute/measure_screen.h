// The operator takes hits for a running program; and decides about features with a large form
// error.
#pragma once
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/screens/display/display_services.h"

namespace qt7 {

void xmeas_create();
int MeasureScreen(MEASSCREEN& request);  // 0, kAbortFromPause, or why no hits can be taken
void MeasureScreenClear();
int xmeas_NEWCOUNT(CounterLevel& level);  // shows the position; 0 while the screen is down
int FormErrScreen(double form_error);     // 1: measure again

}  // namespace qt7
