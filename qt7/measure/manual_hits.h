// Single hits of a feature: taken by the operator, or under computer control at a nominal point.
// And points that are entered or read instead of measured.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// The operator takes as many hits for the command.
[[nodiscard]] int DoMANUALs(const Co& co, int hits);

}  // namespace qt7
