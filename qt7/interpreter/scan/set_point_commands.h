// Commands that save the hits of features in buffer files.
#pragma once

namespace qt7 {

void register_set_point_handlers();

}  // namespace qt7
