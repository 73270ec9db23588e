// The current level's stored program gives way to another one.
#pragma once
#include <span>

#include "qt7/store/records.h"

namespace qt7 {

// The commands' texts lie in the present program. The new one is built beside it, so that an error
// leaves it as it was. Afterwards each record is the one that is stored, with its position.
[[nodiscard]] int replace_program(std::span<Co> commands);

}  // namespace qt7
