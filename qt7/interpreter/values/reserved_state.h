// The interpreter's own state among the reserved variables: SYSTEM.ERROR, PLOT.LIST, ...
#pragma once

namespace qt7 {

void bind_interpreter_state();

}  // namespace qt7
