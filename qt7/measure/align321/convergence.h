// Whether the features of a 3-2-1 alignment lie where they should, and what the operator is told.
#pragma once
#include "qt7/geometry/alignment/nominal_points.h"

namespace qt7 {

// Sets Misc321.converged. At the last pass the operator decides: kErrAborted when he gives up.
[[nodiscard]] int Converge321(Nom321& data);

}  // namespace qt7
