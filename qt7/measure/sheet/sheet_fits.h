// DONE/ of a sheet-metal command: its feature from its hits, put where the sheet is.
#pragma once
#include <span>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

// Fits the feature of the command in progress and stores it. outside: it is touched from there.
[[nodiscard]] int complete_sheet_feature(std::span<SetPoint> hits, bool outside);

// Of the plane through the first three hits, on that side. False: they lie in a line.
bool normal_of_hits(std::span<const SetPoint> hits, const Vec3& side, Vec3& normal);

}  // namespace qt7
