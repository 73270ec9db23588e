// Commands that choose, change and qualify probe tips.
#pragma once

namespace qt7 {

void register_probe_handlers();

}  // namespace qt7
