// The features of a 3-2-1 alignment: their nominal values as numbers, and what was measured.
#pragma once
#include <string>
#include <string_view>

#include "qt7/geometry/alignment/nominal_points.h"

namespace qt7 {

// Finds the command of the learned program that measures each feature.
[[nodiscard]] int CheckFeats321Learn(Nom321& data);
// Evaluates the nominal data before the first pass, and loads the measured features.
[[nodiscard]] int CheckFeats321Execute(Nom321& data);
[[nodiscard]] int load_actual(Nom321Feat& feature);

// An expression whose lengths are in the nominal file's unit. An error is -357 and names it.
[[nodiscard]] int nominal_value(const Nom321& data, const std::string& text, double& value);
bool names_something(std::string_view expression);  // a variable or a feature

}  // namespace qt7
