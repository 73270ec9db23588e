// Trimmed surfaces describe their edges twice: in the model, and in the plane of the surface's two
// parameters. The second kind looks like any line or arc, but lies nowhere on the part.
#pragma once
#include <vector>

#include "iges/library/reader.h"

namespace qt7::iges {

// For each entity (at de / 2), whether it is reached only through pointers into a parameter space.
// 0 or kDamaged.
[[nodiscard]] int find_parameter_space(IgesReader& file, std::vector<bool>& only_there);

}  // namespace qt7::iges
