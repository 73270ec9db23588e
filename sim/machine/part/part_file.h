// The lines of a ".part" file, which sim/README.md describes. All answer what is wrong, or nothing.
#pragma once
#include <string>
#include <string_view>

#include "sim/machine/part/scene.h"

namespace qt7::sim {

[[nodiscard]] std::string read_part_line(std::string_view line, Scene& scene);
// Complaints begin with "NAME:LINE: ".
[[nodiscard]] std::string read_part_text(std::string_view text, std::string_view name,
                                         Scene& scene);

}  // namespace qt7::sim
