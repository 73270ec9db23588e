// Whose hits the buffer holds, and where they lie on the surface: for run-out and zones.
#pragma once
#include <span>
#include <vector>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

// The hits from here on are this feature's; those of GEOM/EMPTY serve any feature.
void note_open_feature(const FeatureRec& feature);
// compensated: the hits as the fit has left them; empty when it doesn't tell.
void note_fitted_hits(const FeatureRec& feature, std::span<const SetPoint> compensated);

// kErrTooFewHits when the hits of the buffer are another feature's.
[[nodiscard]] int check_hits_are_of(const FeatureRec& feature);

// The hits of the buffer, moved from the ball's centre to the feature's surface. kErrTooFewHits
// when they are another feature's.
[[nodiscard]] int surface_hits(const FeatureRec& feature, std::vector<SetPoint>& hits);

}  // namespace qt7
