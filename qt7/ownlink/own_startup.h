// The start of an own-protocol controller: its parameters, its processes, and a known state.
#pragma once
#include <string_view>

namespace qt7::own {

inline constexpr std::string_view kParameterFile = "/u/qt7/sys_data/files/syspar.bin";

// After a failure the processes have ended, and the next call begins anew.
[[nodiscard]] int initialise();
[[nodiscard]] int reconnect();

}  // namespace qt7::own
