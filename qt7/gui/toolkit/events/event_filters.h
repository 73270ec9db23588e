// X events on their way to the widgets. The waiting loop itself is foundation/wait/wait_loop.h.
#pragma once
#include <functional>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// Whether the event goes on to its widget. One filter for each type of event.
using EventFilter = std::function<bool(XEvent& event)>;
void WaitSetFunc(int event_type, EventFilter filter);

// Takes what is there and returns.
void FlushAllEvents();  // the host's events too, which are dropped
void FlushWindowEvents(unsigned long window);
void FilterEvents(long mask, bool dispatch);  // mask -1: all; not dispatched ones are dropped

void ring_bell();

// One turn of the waiting loop: an event, a timer or other input. Whether there was something.
bool serve_display();

}  // namespace qt7
