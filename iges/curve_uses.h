// Surfaces are described by curves and points that look like any line, arc or point of the model.
// But edges stand there twice, in the model and in the plane of the surface's two parameters; axes,
// centres and the curves that a trimmed surface was swept from aren't on the part; and what belongs
// to a surface or a composite curve lies in its system.
#pragma once
#include <vector>

#include "iges/library/reader.h"

namespace qt7::iges {

struct CurveUse {
  bool in_parameter_space = false;
  bool only_supports = false;  // a surface; on the part only if it doesn't depend on that
  int32_t holder = 0;          // the entry of the surface or composite curve that is made from it
};

// For each entity, at de / 2; what is also an edge or stands by itself has neither of the first two
// uses. A damaged surface has no say. 0 or kDamaged.
[[nodiscard]] int find_curve_uses(IgesReader& file, std::vector<CurveUse>& uses);

}  // namespace qt7::iges
