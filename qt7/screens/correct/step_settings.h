// The part of the step screen that says where the program stops, how long it waits elsewhere, and
// how changes are made.
#pragma once
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void create_step_settings(Widget step_form);
void reset_step_settings();  // those about changes
void show_step_settings(bool with_changes);
void show_stop_classes();

bool step_asks_first();  // before a command is changed, deleted or inserted

}  // namespace qt7
