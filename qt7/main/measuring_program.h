// The measuring program, as far as it is the same for all kinds of machine controller.
#pragma once

namespace qt7 {

// Interpreter, measuring, printing, the other processes and all screens get to know each other.
void register_measuring_program();

}  // namespace qt7
