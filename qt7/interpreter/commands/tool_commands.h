// Commands that fetch another probe from the tool rack, and that move the rack.
#pragma once

namespace qt7 {

void register_tool_handlers();

}  // namespace qt7
