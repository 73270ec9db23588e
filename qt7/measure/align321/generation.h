// What the system writes into an alignment program that is being learned.
#pragma once
#include "qt7/geometry/alignment/nominal_points.h"

namespace qt7 {

// The commands behind A321/START, into the append buffer: the start-up file and the way to the
// clearance point, which is where the operator puts the probe now.
[[nodiscard]] int Append321LEARN();

// The learned commands become: first pass, A321/ALIGN, automatic pass, A321/END. The new alignment
// is in force. After an error the program is as it was.
[[nodiscard]] int Create321LEARN(const Nom321& data);

}  // namespace qt7
