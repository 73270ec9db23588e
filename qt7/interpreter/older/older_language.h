// The older part-program language. Its commands are translated into today's as they run.
#pragma once
#include <cstdint>

namespace qt7 {

void register_older_handlers();

// The code under which an older command's own record is run, or its feature is measured; any
// other code as it is.
int32_t native_code(int32_t code);

}  // namespace qt7
