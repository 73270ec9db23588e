// The centre of a hole from one touch: a ball that sits in it, or a conical tip pushed into it.
#pragma once
#include <span>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

// plane: of the hole's edge. Only the first hit counts.
[[nodiscard]] int locate_meas(const TipRecord& tip, const FeatureRec& plane,
                              std::span<const SetPoint> hits, FeatureRec& result);

}  // namespace qt7
