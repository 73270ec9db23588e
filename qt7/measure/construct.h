// Commands that calculate features from stored ones: distances, intersections, projections, and
// deviations of position, direction and form.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// The features that the last construction was made from, in the order of its arguments.
extern FeatureRec ConstrFeats[4];

void register_construction_handlers();

}  // namespace qt7
