// SORT: numbered features (CIR1, CIR2, ... or CIR[1], CIR[2], ...) get their numbers in the order
// of up to three values.
#pragma once

namespace qt7 {

void register_sort_handlers();

}  // namespace qt7
