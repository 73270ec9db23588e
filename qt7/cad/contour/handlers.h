// The handlers of this folder's files.
#pragma once
#include "qt7/store/records.h"

namespace qt7::contour {

void register_setting_commands();
void register_request_commands();

int N_13421(Co& co, int);  // CONTOUR/TOASCII
int N_13422(Co& co, int);  // CONTOUR/REPEATASCII
int N_13423(Co& co, int);  // CONTOUR/ASCIITO and CONTOUR/ASCIITOSURF

}  // namespace qt7::contour
