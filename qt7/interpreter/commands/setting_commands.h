// Commands that change how machine, probe and program run, and those that end or delay a program.
#pragma once
#include <cstdint>

namespace qt7 {

// Settings of the run that no other module owns.
struct ProgramSettings {
  int32_t ProbeStateFlag = 0;
  int32_t nofreeride = 0;     // patterns don't begin with a free move
  int32_t MiscSort = 0;       // lists: 0 by name, 1 by time
  int32_t PrintLLF = 0;       // learned lines are printed too
  int32_t PrintSCAN[2] = {};  // the same for scan and alignment programs
  int32_t WritePLOTtoLLF = 1, WritePLOTtoMETA = 1;
  int32_t FlyMode = 0;
  int32_t servo_control = 0;  // chosen last
};
ProgramSettings& program_settings();

void register_setting_handlers();

}  // namespace qt7
