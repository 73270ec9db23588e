// The picture of what is being measured, with a cross where on the part the hits belong.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct FeatureIcon {
  Widget label = nullptr;
  Pixmap picture = 0;  // its own, since it is drawn on
};

// A file that isn't there leaves it blank. x or y below 0: no cross.
void EEicon_draw(FeatureIcon& icon, std::string_view file, int x = -1, int y = -1);

}  // namespace qt7
