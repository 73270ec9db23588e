// The model follows the measuring: features that are stored appear in it, and their nominals
// change colour.
#pragma once
#include <span>

#include "qt7/cad/model/records.h"

namespace qt7::cad {

// A measurement begins.
void CadNominalColor(const Co& co, const FeatureRec& feature);
// A feature was stored. A copy that can't be made is only logged: it is no reason to lose the
// feature's report. What is returned is a failure to write.
[[nodiscard]] int QT7FeatToCad(const FeatureRec& feature);

// The steps of a copy.
int32_t cad_kind_of(const FeatureRec& feature);  // 0: the model has no such kind
char prefix_of_copies();
// Gives a record from InitCadFeature its geometry, ends and angles from the hits if there are any,
// then labels, draws and stores it.
[[nodiscard]] int finish_copy(const FeatureRec& feature, std::span<const SetPoint> hits,
                              CadFeatureRec& record);

}  // namespace qt7::cad
