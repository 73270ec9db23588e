// The operator picks features of the model with the mouse.
#pragma once
#include "qt7/plot/commands/shown_model.h"

namespace qt7::cad {

// A pick is stored under the result's name, with the picked name and the place of the click;
// several as NAME[1], NAME[2], ... with their count in NAME.
// 0, kErrAborted, another error, or above 0 when the operator went on without a pick.
[[nodiscard]] int GetFeatureClick(const plot::FeatureClick& click);

// The pick type for the number that a part program gives.
int WhichCadFilter(int filter);

}  // namespace qt7::cad
