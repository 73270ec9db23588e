#include "qt7/gui/toolkit/motif/scale.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <cmath>

namespace qt7 {
namespace {

struct Size {
  int width = kLayoutWidth, height = kLayoutHeight;
  double factor = 1;
} screen_size;

}  // namespace

void measure_screen_size() {
  Screen* screen = XtScreen(toolkit().toplevel);
  XWindowAttributes root;
  const bool framed = XGetWindowAttributes(toolkit().display, RootWindowOfScreen(screen), &root) &&
                      (root.all_event_masks & SubstructureRedirectMask);
  const int width = WidthOfScreen(screen) - (framed ? kFrameWidth : 0);
  const int height = HeightOfScreen(screen) - (framed ? kFrameHeight : 0);
  // In whole hundredths, as the interface files are scaled.
  const int percent = std::min(100 * height / kLayoutHeight, 100 * width / kLayoutWidth);
  screen_size = {width, height, std::max(percent, 100) / 100.0};
}

int usable_width() { return screen_size.width; }
int usable_height() { return screen_size.height; }
double scale_factor() { return screen_size.factor; }

int scaled(int layout_pixels) {
  return static_cast<int>(std::lround(layout_pixels * scale_factor()));
}

int unscaled(int screen_pixels) {
  return static_cast<int>(std::ceil(screen_pixels / scale_factor()));
}

int screen_x(int layout_x) {
  return std::max(0, (usable_width() - scaled(kLayoutWidth)) / 2) + scaled(layout_x);
}

void place(Widget widget, int x, int y, int width, int height) {
  if (XmIsLabel(widget) && width && height) XtVaSetValues(widget, XmNrecomputeSize, False, nullptr);
  if (XmIsForm(XtParent(widget)))
    XtVaSetValues(widget, XmNleftAttachment, XmATTACH_FORM, XmNleftOffset, scaled(x),
                  XmNtopAttachment, XmATTACH_FORM, XmNtopOffset, scaled(y), nullptr);
  else
    XtVaSetValues(widget, XmNx, scaled(x), XmNy, scaled(y), nullptr);
  if (width) XtVaSetValues(widget, XmNwidth, scaled(width), nullptr);
  if (height) XtVaSetValues(widget, XmNheight, scaled(height), nullptr);
}

}  // namespace qt7
