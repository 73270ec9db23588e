// How the measuring program was started, also while a request changes XdvName for itself.
#pragma once
#include <cstdint>

namespace qt7 {

// The option word of the program. While a command is learned, XdvName says "no controller".
int32_t program_options();

}  // namespace qt7
