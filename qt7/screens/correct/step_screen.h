// The screen at which a stepped program waits before a command, and the step switch above it.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct Co;

void xstep_create();
// A StepChoice, or kErrAborted.
int xstep_up(const char* title, const Co& co, std::string_view next);

void STEP_SaveStepIcon(Widget button);
void STEP_toggle(const char* who, int how);  // a StepToggle
void STEP_resetUI(const char* who);          // before the screen next comes up

}  // namespace qt7
