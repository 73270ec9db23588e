// The probe's position in a window of its own, whatever screen is in front.
#pragma once
#include <cstdint>

namespace qt7 {

int CN_hook(int32_t command, int result, int32_t& subscription);
int CN_on();
void CN_toggle();

}  // namespace qt7
