// Arguments of a command as the system's values.
#pragma once
#include <span>

#include "qt7/store/records.h"

namespace qt7 {

// Converts as many arguments as values has places, from argument `first` (from 0) on. An argument's
// own error ends the conversion and is returned; kErrArgumentEmpty when one was left empty, else 0.
int GetNewUnits(const Co& co, int first, int unit_kind, std::span<double> values);

}  // namespace qt7
