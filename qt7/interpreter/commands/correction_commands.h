// Corrections of measured positions are switched on and off: the machine's errors, the tip's offset
// and ball, the rotary table.
#pragma once

namespace qt7 {

void register_correction_handlers();

}  // namespace qt7
