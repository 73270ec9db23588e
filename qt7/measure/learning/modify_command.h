// What the measure screen can still change of the feature that is being measured.
#pragma once
#include <string_view>

namespace qt7 {

// Whether a feature that takes that name in place of its present one replaces another.
bool has_other_feature(std::string_view name, std::string_view present);
// Whether it may have the name. Asks when another feature would be lost.
bool may_take_name(std::string_view name, std::string_view present);
// An empty name or plane stays as it is. After an error both do.
[[nodiscard]] int ModifyCommand(std::string_view name, std::string_view reference);
[[nodiscard]] int WorkPlane(std::string_view plane);

}  // namespace qt7
