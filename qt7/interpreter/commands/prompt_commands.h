// Commands that ask the operator for a value, and those that dress the measure screen.
#pragma once

namespace qt7 {

void register_prompt_handlers();

}  // namespace qt7
