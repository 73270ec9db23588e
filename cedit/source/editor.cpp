#include "cedit/source/editor.h"

#include <algorithm>

#include "qt7/gui/toolkit/motif/fonts.h"

namespace qt7::cedit {

Editor& editor() {
  static Editor one;
  return one;
}

void show_from(int first_point) {
  Rows& rows = editor().rows;
  const int last = editor().contour.total_points() - std::max(rows.points_showing, 1);
  rows.first_point = std::max(std::min(first_point, last), 0);
  update_numeric();
  update_graphic();
}

void show_contour() { show_from(editor().rows.first_point); }

// Entries of the installation's font list; Japanese has no bold face.
XmFontList large_font() {
  return listed_font(toolkit().language == kJapaneseInterface ? 6 : 7, false);
}
XmFontList medium_font() { return listed_font(4, false); }
XmFontList small_font() { return listed_font(2, false); }
XmFontList number_font() { return listed_font(4, true); }

}  // namespace qt7::cedit
