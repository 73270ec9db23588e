// Commands on the memory cells through which running programs signal each other.
#pragma once

namespace qt7 {

void register_memory_handlers();

}  // namespace qt7
