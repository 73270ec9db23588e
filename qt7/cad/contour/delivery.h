// Where the output of an evaluation goes: chosen before the request, delivered after it.
#pragma once
#include <string_view>

#include "qt7/store/records.h"

namespace qt7::contour {

// From a slot of the command, which also gets the error.
[[nodiscard]] int RemapContOutDev(Co& co, int slot);
[[nodiscard]] int choose_channel(Co& co, int slot);

[[nodiscard]] int Plot_File(std::string_view path);
[[nodiscard]] int Disp_File(std::string_view path);

}  // namespace qt7::contour
