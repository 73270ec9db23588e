// Commands that move probe, wrist and rotary table without measuring.
#pragma once

namespace qt7 {

void register_move_handlers();

}  // namespace qt7
