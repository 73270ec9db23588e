// What an older build of a tool does differently. Such a build changes the values before main.
#pragma once
#include <cstdint>

namespace qt7 {

struct BuildTraits {
  int32_t software_version = 5020;     // in the heads of stored programs
  bool keeps_carriage_return = false;  // at the end of a text of the databases
};
inline constinit BuildTraits build_traits;

}  // namespace qt7
