// The smallest distance of two parallel planes that enclose all hits.
#pragma once
#include <span>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

// plane: fitted to the hits.
int Flatness(std::span<const SetPoint> hits, const FeatureRec& plane, double& flatness);

}  // namespace qt7
