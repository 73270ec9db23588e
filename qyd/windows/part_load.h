// The window in which the current part is chosen, from a list or by its name.
#pragma once

namespace qt7::qyd {

void open_part_load();

}  // namespace qt7::qyd
