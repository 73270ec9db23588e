// Pictures of buttons and pages: each is read and coloured once for every use of it.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// Lock values. A locked picture is never replaced; CachCodePixmapUnlock releases all of its value.
enum IconLock { kIconFree = 1, kIconButton = -4, kIconStandard = -7, kIconPage = -8 };

// color_code: 'A' to 'Z' a pair of the colour file, 'a' to 'z' the same swapped. 0: no picture.
Pixmap CachCodePixmap(std::string_view name, int color_code, int lock, int& width, int& height);
Pixmap CachCodePixmapFGBGpixel(std::string_view name, int lock, Pixel foreground, Pixel background);
// Puts the picture on a button, in the colours of the last look-up; shadow: 0 to 2, -1 as it is.
void UseCachCodePixmapFGBG(Widget, Pixmap, int shadow);
void CachCodePixmapUnlock(int lock);
void CachCodeInit();

// Pictures without the cache, from X bitmap files; sizes are those on the screen. 0: none.
Pixmap getpixmap(std::string_view path, Pixel foreground, Pixel background, int& width,
                 int& height);
Pixmap GetPixmap(std::string_view name, Pixel foreground, Pixel background, int& width,
                 int& height);
Pixmap UseXmGetPixmap(std::string_view name, Pixel foreground, Pixel background);
void UseXmDestroyPixmap(Pixmap);

// The colours that a letter of the colour file stands for; -1: not set.
struct CodeColors {
  long foreground = -1, background = -1, top_shadow = -1, bottom_shadow = -1;
  int shadow_thickness[3] = {-1, -1, -1};
};
CodeColors& code_colors(char letter);

}  // namespace qt7
