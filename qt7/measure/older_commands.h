// Commands of the older language that work on hits and tips, and have no native twin.
#pragma once

namespace qt7 {

void register_older_measuring_handlers();

}  // namespace qt7
