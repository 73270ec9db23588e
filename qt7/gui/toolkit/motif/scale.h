// Layouts are written in pixels of a screen of 800 x 600. One factor, from the size of the real
// screen, enlarges them with their type and their pictures. Interface files and the positions of
// popups are scaled by the toolkit; sizes that code gives to widgets go through `scaled` or
// `place`.
#pragma once
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

inline constexpr int kLayoutWidth = 800, kLayoutHeight = 600;
// What a window manager needs of the screen, with the desktop's bar.
inline constexpr int kFrameWidth = 8, kFrameHeight = 64;

void measure_screen_size();  // once the display is open
// What a window can have of the screen, in its pixels: a window manager's frame takes some.
int usable_width();
int usable_height();

double scale_factor();  // 1 at 800 x 600 and below, 1.8 at 1920 x 1080
int scaled(int layout_pixels);
int unscaled(int screen_pixels);  // rounded up
// Where a position lies on the real screen, in whose middle the layout's screen stands.
int screen_x(int layout_x);

// A child of a form or bulletin board. A size of 0 stays as it is.
void place(Widget, int x, int y, int width, int height);

}  // namespace qt7
