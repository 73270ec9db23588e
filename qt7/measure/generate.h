// Commands that calculate the hits of a feature from its nominal geometry. They take the hits at
// once, and write the commands that would take them behind the one that is learned.
#pragma once

namespace qt7 {

void register_generating_handlers();

}  // namespace qt7
