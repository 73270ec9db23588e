// The controller's start: its kind, its parameters, its processes, and the values that everything
// begins with. And what the machine can do.
#pragma once
#include <string_view>

#include "qt7/ipc/serial_ports.h"
#include "qt7/link/controller_request.h"

namespace qt7 {

inline constexpr std::string_view kParameterFile = "/u/qt7/sys_data/files/qt7varel.asc";

// Of the brand controller.
[[nodiscard]] int talkinit();
[[nodiscard]] int onetimeinit();
[[nodiscard]] int restart_processes();
void read_sysparam();

// Of all controllers.
void find_machine(ServoKind usual);  // its kind by the port table, and when it was homed
struct MachineValues {
  double counts_per_mm, counts_per_degree;
  MotionSet fastest[7];
};
void varinit(const MachineValues& machine);
[[nodiscard]] int set_servomode(bool start);  // engages or releases the drives, as vtalk.servomode
[[nodiscard]] int probetype(bool report);     // switches to vtalk.probetype

}  // namespace qt7
