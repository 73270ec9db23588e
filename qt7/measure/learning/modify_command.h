// What the measure screen can still change of the feature that is being measured.
#pragma once
#include <string_view>

namespace qt7 {

// An empty name or plane stays as it is. After an error both do.
[[nodiscard]] int ModifyCommand(std::string_view name, std::string_view reference);
[[nodiscard]] int WorkPlane(std::string_view plane);

}  // namespace qt7
