// The upper pane: the picture of the contour, in which the operator picks a point or zooms.
#include <algorithm>
#include <cmath>

#include "cedit/source/dialog.h"
#include "cedit/source/editor.h"
#include "cedit/source/texts.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

// The toolkit's macros come last.
#include <X11/IntrinsicP.h>
#include <X11/cursorfont.h>
#include <Xm/XmAll.h>

namespace qt7::cedit {
namespace {

constexpr const char* kInkColours[kInks] = {"white", "yellow", "red", "cyan"};
static_assert(sizeof(Stroke) == sizeof(XSegment));

struct DrawingArea {
  Widget widget = nullptr, axis_names[2] = {};
  GC daGC = nullptr;
  Pixmap pixmap = 0;  // of the area's size
  Pixel inks[kInks] = {}, background = 0;
  Cursor usual_cursor = 0, zoom_cursor = 0;
  View view;
  bool zoom_picking = false;
  std::optional<Dot> press;  // while the button is down
} area;

Display* display() { return toolkit().display; }

void CopyPixmap() {
  if (area.pixmap)
    XCopyArea(display(), area.pixmap, XtWindow(area.widget), area.daGC, 0, 0, area.view.width,
              area.view.height, 0, 0);
}

void show_cursor() {
  if (area.daGC)
    XDefineCursor(display(), XtWindow(area.widget),
                  area.zoom_picking ? area.zoom_cursor : area.usual_cursor);
}

void name_axes() {
  const int axes[] = {area.view.major_axis, area.view.minor_axis};
  const int x[] = {area.view.width - scaled(19), scaled(3)};
  const int y[] = {area.view.height - scaled(15), scaled(10)};
  for (int i = 0; i < 2; ++i) {
    LabelSetString(area.axis_names[i], lang_line(line::kAxisX + axes[i]));
    XtMoveWidget(area.axis_names[i], static_cast<Position>(x[i]), static_cast<Position>(y[i]));
    XtSetMappedWhenManaged(area.axis_names[i], editor().contour.total_points() > 0);
  }
}

void formResize(Widget = nullptr, void* = nullptr, void* = nullptr) {
  if (!area.daGC) return;
  Dimension width = 0, height = 0;
  int depth = 0;
  XtVaGetValues(area.widget, XmNwidth, &width, XmNheight, &height, XmNdepth, &depth, nullptr);
  area.view.width = width;
  area.view.height = height;
  if (area.pixmap) XFreePixmap(display(), area.pixmap);
  area.pixmap = XCreatePixmap(display(), XtWindow(area.widget), width, height, depth);
  update_graphic();
}

void GraphicExpose(Widget, void*, void*) {
  if (area.daGC) return CopyPixmap();
  area.daGC = XCreateGC(display(), XtWindow(area.widget), 0, nullptr);
  XSetGraphicsExposures(display(), area.daGC, False);
  show_cursor();
  formResize();
}

DotBox band_to(Dot corner) {
  const Dot& press = *area.press;
  return {std::min(press.x, corner.x), std::min(press.y, corner.y), std::abs(press.x - corner.x),
          std::abs(press.y - corner.y)};
}

void show_band(const DotBox& band) {
  CopyPixmap();
  XSetForeground(display(), area.daGC, area.inks[kAxesInk]);
  XDrawRectangle(display(), XtWindow(area.widget), area.daGC, int(band.x), int(band.y),
                 unsigned(band.width), unsigned(band.height));
}

void select_in(const DotBox& band, Dot press) {
  const Picture picture(editor().contour, area.view);
  const std::optional<int> point = picture.find_selection(band, press);
  if (!point) return CopyPixmap();
  if (area.zoom_picking && band.width > 0 && band.height > 0)
    area.view.zoom = picture.window_of(band);
  show_from(*point);
}

void da_inp_event(Widget, void*, XEvent* event, Boolean*) {
  if (!area.daGC || editor().contour.total_points() == 0) return;
  if (event->type == MotionNotify) {
    if (area.press) show_band(band_to({double(event->xmotion.x), double(event->xmotion.y)}));
    return;
  }
  if (event->xbutton.button != Button1) return;
  const Dot pointer = {double(event->xbutton.x), double(event->xbutton.y)};
  if (event->type == ButtonPress) {
    area.press = pointer;
  } else if (area.press) {
    select_in(band_to(pointer), *area.press);
    area.press.reset();
  }
}

}  // namespace

void create_da(Widget pane) {
  area.view.scale = scale_factor();
  area.background = AllocNameColor("black");
  for (int ink = 0; ink < kInks; ++ink) area.inks[ink] = AllocNameColor(kInkColours[ink]);
  area.usual_cursor = XCreateFontCursor(display(), XC_dotbox);
  area.zoom_cursor = XCreateFontCursor(display(), XC_pencil);
  area.widget = XtVaCreateManagedWidget(
      "drawingArea", xmDrawingAreaWidgetClass, pane, XmNwidth, scaled(area.view.width), XmNheight,
      scaled(area.view.height), XmNbackground, area.background, XmNresizePolicy, XmRESIZE_NONE,
      XmNmarginWidth, 0, XmNmarginHeight, 0, XmNpaneMinimum, scaled(40), XmNpaneMaximum,
      scaled(kLayoutHeight), nullptr);
  name_window(area.widget);
  for (Widget& name : area.axis_names) {
    name = make_label(area.widget, "axisName", "", "MainWindow", small_font());
    XtVaSetValues(name, XmNbackground, area.background, XmNforeground, area.inks[kAxesInk],
                  XmNmarginHeight, 0, nullptr);
  }
  XtAddCallback(area.widget, XmNexposeCallback, GraphicExpose, nullptr);
  XtAddCallback(area.widget, XmNresizeCallback, formResize, nullptr);
  XtAddEventHandler(area.widget, ButtonPressMask | ButtonReleaseMask | Button1MotionMask, False,
                    da_inp_event, nullptr);
}

void update_graphic() {
  if (!area.pixmap) return;
  XSetForeground(display(), area.daGC, area.background);
  XFillRectangle(display(), area.pixmap, area.daGC, 0, 0, area.view.width, area.view.height);
  auto strokes = Picture(editor().contour, area.view).strokes(editor().rows);
  for (int ink = 0; ink < kInks; ++ink) {
    XSetForeground(display(), area.daGC, area.inks[ink]);
    XSetLineAttributes(display(), area.daGC, scaled(ink == kFirstRowInk ? 2 : 1), LineSolid,
                       CapButt, JoinMiter);
    XDrawSegments(display(), area.pixmap, area.daGC,
                  reinterpret_cast<XSegment*>(strokes[ink].data()),
                  static_cast<int>(strokes[ink].size()));
  }
  XSetLineAttributes(display(), area.daGC, 0, LineSolid, CapButt, JoinMiter);
  CopyPixmap();
  name_axes();
}

void refplnCallback(std::string_view plane) {
  for (int axis = 0; axis < 3; ++axis) {
    if (plane != lang_line(line::kPlaneXY + axis) || axis == area.view.major_axis) continue;
    area.view.major_axis = axis;
    area.view.minor_axis = (axis + 1) % 3;
    area.view.zoom.reset();  // it was one of the other plane
    update_graphic();
  }
}

void set_zoom_picking(bool on) {
  area.zoom_picking = on;
  show_cursor();
  if (on || !area.view.zoom) return;
  area.view.zoom.reset();
  update_graphic();
}

}  // namespace qt7::cedit
