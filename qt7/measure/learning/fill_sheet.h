// The empty arguments of sheet-metal commands, from hits of which the first may sample the sheet.
#pragma once
#include <span>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

// How many samples come before the feature's own hits, or an error. just_sample: they are all that
// is taken, and nothing is filled.
int CheckForSample(Co& co, bool just_sample);
int SamplePoints();
bool ComputeJustSample();

// The datum point is as it was before it directed the first hit.
[[nodiscard]] int fill_sheet_feature(Co& co, std::span<SetPoint> hits, int datum_state,
                                     const Vec3& datum);

}  // namespace qt7
