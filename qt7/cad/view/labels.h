// Names written beside features. The nominal and the measured record of a name share one label.
#pragma once
#include "qt7/cad/model/records.h"

namespace qt7::cad {

std::string label_name(const CadFeatureRec& feature);

// A shown label with today's settings; without a place, near the feature.
CadFeatureRec InitPlotFeatureName(const CadFeatureRec& feature, std::optional<Vec3> place = {});

enum LabelDisplay { kHideLabel, kLabelAtDefaultPlace, kLabelWhereItIs };
// 1 when the label was made or changed, 0 when not, or an error.
[[nodiscard]] int CadUpdateDisplayName(const CadFeatureRec& feature, int display, bool draw);

}  // namespace qt7::cad
