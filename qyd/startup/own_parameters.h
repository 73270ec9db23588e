// The parameters of the own controller, and the command lines that carry them.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace qt7::qyd {

using ServoParameters = std::array<int32_t, 600>;

std::optional<ServoParameters> read_servo_parameters();
// Some values come from the installation's settings.
std::vector<std::string> parameter_lines(const ServoParameters& p);

}  // namespace qt7::qyd
