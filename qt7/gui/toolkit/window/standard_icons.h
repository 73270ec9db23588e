// Pictures that many screens share. They come from the interface files, once, at the start.
#pragma once
#include <array>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct StandardIcons {
  Pixmap logo = 0, decor = 0, help = 0, a = 0, b = 0, key = 0;
  Pixmap esc = 0, ok = 0, reset = 0, blue_reset = 0, xno = 0, xyes = 0;
  Pixmap learn = 0, append = 0, execute = 0, next_tip = 0, blank = 0;
  std::array<Pixmap, 33> icon_recall = {};  // of the recall screen's locator; blank at first
};
StandardIcons& standard_icons();

void xqt7_init();

}  // namespace qt7
