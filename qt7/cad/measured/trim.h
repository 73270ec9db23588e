// Lines, arcs, cones and cylinders of the model end at a measured point.
#pragma once
#include <span>

#include "qt7/cad/model/records.h"

namespace qt7::cad {

// One feature, or two that meet there; a pair that can't meet stays as it is. Each is drawn and
// stored. kErrFeatureKind for texts, dimensions and frames.
[[nodiscard]] int trim(std::span<CadFeatureRec> records, const FeatureRec& measured);

}  // namespace qt7::cad
