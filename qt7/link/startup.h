// The controller's start: its kind, its parameters, its processes, and the values that everything
// begins with. And what the machine can do.
#pragma once
#include <string_view>

namespace qt7 {

inline constexpr std::string_view kParameterFile = "/u/qt7/sys_data/files/qt7varel.asc";

[[nodiscard]] int talkinit();
[[nodiscard]] int onetimeinit();
void read_sysparam();
void varinit();
[[nodiscard]] int set_servomode(bool start);  // engages or releases the drives, as vtalk.servomode
[[nodiscard]] int probetype(bool report);     // switches to vtalk.probetype

}  // namespace qt7
