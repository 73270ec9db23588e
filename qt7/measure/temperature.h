// Commands for the corrections of temperature and of the machine's own errors.
#pragma once
#include <cstdint>

namespace qt7 {

// What the compensation server has accepted last.
struct TemperatureInfo {
  int32_t on = 0;
  double coefficient = 0;  // expansion of the part for each degree Celsius
  double part = 0;         // Celsius
  double axes[3] = {};
};
extern TemperatureInfo TempInfo;

void register_temperature_handlers();

void ResetTempComp();  // when a program is closed

// The correction ends with the program. One that has measured nothing with it is told so.
void note_measuring();
void end_with_program();

}  // namespace qt7
