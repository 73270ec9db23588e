#include "qt7/screens/common/feature_icon.h"

#include <Xm/Xm.h>

#include <string>
#include <utility>

#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/window/standard_icons.h"
#include "qt7/interpreter/text/pass1.h"

namespace qt7 {
namespace {

void EEicon_draw_arrow(Pixmap picture, int x, int y) {
  const int arm = scaled(5);
  Display* display = toolkit().display;
  XGCValues values;
  values.foreground = palette_color(kRed);
  values.line_width = scaled(4);
  const GC gc = XCreateGC(display, picture, GCForeground | GCLineWidth, &values);
  XDrawLine(display, picture, gc, x - arm, y, x + arm, y);
  XDrawLine(display, picture, gc, x, y - arm, x, y + arm);
  XFreeGC(display, gc);
}

Pixmap load(Widget label, std::string_view file) {
  std::string name(file);
  if (std::string english; NativeToEnglishNames(file, english)) name = english;
  if (name.find('.') == std::string::npos) name += ".ICN";
  Pixel foreground = 0, background = 0;
  XtVaGetValues(label, XmNforeground, &foreground, XmNbackground, &background, nullptr);
  int width, height;
  return GetPixmap(name, foreground, background, width, height);
}

}  // namespace

void EEicon_draw(FeatureIcon& icon, std::string_view file, int x, int y) {
  SetLabelFGBG(icon.label, "MeasIcon", kReplaceLabel, kBlack, kWhite);
  file.remove_prefix(file.rfind('/') + 1);
  const Pixmap old = std::exchange(icon.picture, file.empty() ? 0 : load(icon.label, file));
  if (icon.picture && x >= 0 && y >= 0) EEicon_draw_arrow(icon.picture, scaled(x), scaled(y));
  LabelSetPixmap(icon.label, icon.picture ? icon.picture : standard_icons().blank, 0, 0);
  // The label doesn't draw a new picture of the same size by itself.
  if (XtWindow(icon.label)) XClearArea(toolkit().display, XtWindow(icon.label), 0, 0, 0, 0, True);
  if (old) XFreePixmap(toolkit().display, old);
}

}  // namespace qt7
