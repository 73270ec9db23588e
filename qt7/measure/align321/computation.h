// The part alignment that brings the measured features to their nominal places.
#pragma once
#include "qt7/geometry/alignment/nominal_points.h"

namespace qt7 {

// Counts the pass. After an error the part alignment is as it was.
[[nodiscard]] int Align321(Nom321& data, bool in_space);

}  // namespace qt7
