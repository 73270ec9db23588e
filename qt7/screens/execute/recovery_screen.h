// The screen that comes up when an error stops the program.
#pragma once
#include <string>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct Co;

void xerr_create();
bool is_recovery_form(Widget form);
int shown_error();  // the code whose text the screen shows

// The action that the operator chooses.
int ErrorRecScreen(const Co& co, const std::string& line, int error, int valid);

}  // namespace qt7
