// Pictures of two colours at the screen's scale, with smooth edges.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// From an X bitmap file, or from its larger twin in the folder "fine" beside it. The size is that
// on the screen. 0: it can't be read.
Pixmap read_smooth_picture(std::string_view path, Pixel foreground, Pixel background, int& width,
                           int& height);
// A copy of one that the display has, or that one itself at a scale of 1.
Pixmap scaled_picture(Pixmap, Pixel foreground, Pixel background);

}  // namespace qt7
