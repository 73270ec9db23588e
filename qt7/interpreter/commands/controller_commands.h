// Commands that speak to the machine's controller itself, and to a gauge that hangs on it.
#pragma once

namespace qt7 {

void register_controller_handlers();

}  // namespace qt7
