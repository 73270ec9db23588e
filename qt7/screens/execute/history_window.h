// A window of its own with the last commands that were executed.
#pragma once
#include <cstdint>

namespace qt7 {

int HIST_hook(int32_t command, int result, int32_t& subscription);
int HIST_on(const char* name);
int HIST_off(const char* name);
void HIST_toggle(const char* name);
int HIST_reset();

}  // namespace qt7
