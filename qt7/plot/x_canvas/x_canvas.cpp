#include "qt7/plot/x_canvas/x_canvas.h"

#include <X11/Xutil.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/plot/language/clipping.h"

namespace qt7::plot {
namespace {

constexpr double kLargestCoordinate = 32767;
constexpr double kMarginDots = 4000;  // around the canvas, so that cut ends never show
constexpr int kWidestLine = 500;
constexpr int kArcStepsPerDegree = 64;

bool contains(const DotBox& outer, const DotBox& inner) {
  return inner.x >= outer.x && inner.x + inner.width <= outer.x + outer.width &&
         inner.y >= outer.y && inner.y + inner.height <= outer.y + outer.height;
}

// Of no size when the two don't meet.
XRectangle common_part(const DotBox& area, const DotBox& box) {
  const double left = std::max(area.x, box.x), top = std::max(area.y, box.y);
  const double right = std::min(area.x + area.width, box.x + box.width);
  const double bottom = std::min(area.y + area.height, box.y + box.height);
  if (!(right >= left && bottom >= top)) return {-1, -1, 0, 0};
  return {static_cast<short>(left), static_cast<short>(top),
          static_cast<unsigned short>(right - left), static_cast<unsigned short>(bottom - top)};
}

// The C name that a bitmap file gives its picture.
std::string picture_name(std::string_view path) {
  std::string name(path.substr(path.rfind('/') + 1));
  std::ranges::replace_if(
      name, [](unsigned char c) { return !std::isalnum(c); }, '_');
  return name;
}

}  // namespace

XCanvas::XCanvas(Display* display, Pixmap pixmap, int width, int height, unsigned long background,
                 PixelOfColour pixel_of)
    : display_(display),
      pixmap_(pixmap),
      width_(width),
      height_(height),
      background_(background),
      pixel_of_(std::move(pixel_of)),
      gc_(XCreateGC(display, pixmap, 0, nullptr)),
      fonts_(display) {
  XSetGraphicsExposures(display_, gc_, False);
  XSetForeground(display_, gc_, background_);
  XFillRectangle(display_, pixmap_, gc_, 0, 0, width_, height_);
}

XCanvas::~XCanvas() { XFreeGC(display_, gc_); }

DotBox XCanvas::reach() const {
  return {-kMarginDots, -kMarginDots,
          kMarginDots + std::min(width_ + kMarginDots, kLargestCoordinate),
          kMarginDots + std::min(height_ + kMarginDots, kLargestCoordinate)};
}

void XCanvas::take_colour(int colour) {
  const unsigned long pixel = pixel_of_(std::max(colour, 0));
  XSetForeground(display_, gc_, exclusive_ ? pixel ^ background_ : pixel);
}

// Xlib sends only the values that have changed, but a dash pattern every time.
void XCanvas::take(const Pen& pen) {
  take_colour(pen.colour);
  const int width = std::clamp(pen.width, thinnest_line_, kWidestLine);
  // To X a width of 0 is one dot too, and much faster.
  XSetLineAttributes(display_, gc_, width == 1 ? 0 : width,
                     pen.dashes == kSolid ? LineSolid : LineOnOffDash, CapButt, JoinMiter);
  if (pen.dashes == kSolid || pen.dashes == dashes_) return;
  dashes_ = pen.dashes;
  XSetDashes(display_, gc_, dashes_, dashes_ == kShortDashes ? "\2\4" : "\4\10", 2);
}

void XCanvas::line(const Pen& pen, Dot from, Dot to) {
  if (!clip_line(reach(), from, to)) return;
  take(pen);
  if (from == to) {
    const int side = std::clamp(pen.width, thinnest_line_, kWidestLine);
    XFillRectangle(display_, pixmap_, gc_, dround(to.x) - side / 2, dround(to.y) - side / 2, side,
                   side);
  } else {
    XDrawLine(display_, pixmap_, gc_, dround(from.x), dround(from.y), dround(to.x), dround(to.y));
  }
}

void XCanvas::arc(const Pen& pen, const DotBox& box, double start_deg, double extent_deg,
                  bool filled) {
  if (!std::isfinite(box.x + box.y + box.width + box.height)) return;
  // X would show nothing of it.
  if (filled && box.width <= 1 && box.height <= 1) return line(pen, {box.x, box.y}, {box.x, box.y});
  take(pen);
  if (!contains(reach(), box)) return large_arc(pen, box, start_deg, extent_deg, filled);
  const XRectangle place = common_part(reach(), box);
  (filled ? XFillArc : XDrawArc)(
      display_, pixmap_, gc_, place.x, place.y, place.width, place.height,
      static_cast<int>(std::fmod(start_deg, 360) * kArcStepsPerDegree),
      static_cast<int>(std::clamp(extent_deg, -360.0, 360.0) * kArcStepsPerDegree));
}

void XCanvas::large_arc(const Pen& pen, const DotBox& box, double start_deg, double extent_deg,
                        bool filled) {
  std::vector<Dot> points = arc_chords(reach(), box, start_deg, extent_deg);
  if (!filled) {
    for (std::size_t n = 1; n < points.size(); ++n) line(pen, points[n - 1], points[n]);
    return;
  }
  if (std::abs(extent_deg) < 360) points.push_back({box.x + box.width / 2, box.y + box.height / 2});
  std::vector<XPoint> corners;
  for (const Dot dot : clip_polygon(whole(), std::move(points)))
    corners.push_back({static_cast<short>(dround(dot.x)), static_cast<short>(dround(dot.y))});
  if (!corners.empty())
    XFillPolygon(display_, pixmap_, gc_, corners.data(), static_cast<int>(corners.size()), Complex,
                 CoordModeOrigin);
}

void XCanvas::rectangle(const Pen& pen, const DotBox& box, bool filled) {
  take(pen);
  const XRectangle place = common_part(reach(), box);
  (filled ? XFillRectangle : XDrawRectangle)(display_, pixmap_, gc_, place.x, place.y, place.width,
                                             place.height);
}

void XCanvas::text(const Pen& pen, Dot start, const std::string& text) {
  if (!contains(reach(), {start.x, start.y, 0, 0})) return;
  take_colour(pen.colour);
  const int x = dround(start.x), y = dround(start.y), length = static_cast<int>(text.size());
  const auto [font, set] = fonts_.GetPlotFont(pen.font);
  if (set) return XmbDrawString(display_, pixmap_, set, gc_, x, y, text.data(), length);
  if (font) XSetFont(display_, gc_, font->fid);
  XDrawString(display_, pixmap_, gc_, x, y, text.data(), length);
}

void XCanvas::bitmap(const Bitmap& bitmap, Dot corner, bool stands_on_corner) {
  unsigned width, height;
  Pixmap picture;
  if (!contains(reach(), {corner.x, corner.y, 0, 0}) ||
      XReadBitmapFile(display_, pixmap_, real_path(bitmap.file).c_str(), &width, &height, &picture,
                      nullptr, nullptr) != BitmapSuccess)
    return;
  if (bitmap_pixel_.x != 1 || bitmap_pixel_.y != 1) picture = enlarged(picture, width, height);
  take_colour(bitmap.foreground);
  XSetBackground(display_, gc_, pixel_of_(std::max(bitmap.background, 0)));
  XCopyPlane(display_, picture, pixmap_, gc_, 0, 0, width, height, dround(corner.x),
             dround(corner.y - (stands_on_corner ? height : 0)), 1);
  XFreePixmap(display_, picture);
}

// Takes the place of the picture.
Pixmap XCanvas::enlarged(Pixmap picture, unsigned& width, unsigned& height) const {
  constexpr unsigned kDotsOfByte = 8;
  const auto dots_of = [](unsigned pixels, double dots) {
    return static_cast<unsigned>(std::clamp(std::round(pixels * dots), 1.0, kLargestCoordinate));
  };
  const unsigned columns = dots_of(width, bitmap_pixel_.x), rows = dots_of(height, bitmap_pixel_.y);
  const unsigned bytes_of_row = (columns + kDotsOfByte - 1) / kDotsOfByte;
  std::vector<char> bits(std::size_t{bytes_of_row} * rows);
  XImage* image = XGetImage(display_, picture, 0, 0, width, height, 1, XYPixmap);
  for (unsigned y = 0; image && y < rows; ++y)
    for (unsigned x = 0; x < columns; ++x)
      if (XGetPixel(image, x * width / columns, y * height / rows))
        bits[std::size_t{y} * bytes_of_row + x / kDotsOfByte] |=
            static_cast<char>(1 << x % kDotsOfByte);
  if (image) XDestroyImage(image);
  XFreePixmap(display_, picture);
  width = columns;
  height = rows;
  return XCreateBitmapFromData(display_, pixmap_, bits.data(), columns, rows);
}

void XCanvas::clip(const DotBox& box) {
  XRectangle shown = common_part(whole(), box);
  XSetClipRectangles(display_, gc_, 0, 0, &shown, 1, Unsorted);
}

void XCanvas::set_exclusive(bool on) {
  exclusive_ = on;
  XSetFunction(display_, gc_, on ? GXxor : GXcopy);
}

int XCanvas::save_bitmap(std::string_view path, const DotBox& box) const {
  constexpr int kBytesPerLine = 12;
  const auto [left, top, width, height] = common_part(whole(), box);
  if (width == 0 || height == 0) return kErrWrite;
  XImage* const image = XGetImage(display_, pixmap_, left, top, width, height, AllPlanes, ZPixmap);
  if (!image) return kErrWrite;
  const std::string name = picture_name(path);
  std::string text = format_text("#define %s_width %d\n#define %s_height %d\n", name.c_str(), width,
                                 name.c_str(), height);
  text += "static unsigned char " + name + "_bits[] = {";
  for (int y = 0, bytes = 0; y < height; ++y) {
    for (int x = 0; x < width; x += 8, ++bytes) {
      unsigned byte = 0;
      for (int bit = 0; bit < 8 && x + bit < width; ++bit)
        if (XGetPixel(image, x + bit, y) != background_) byte |= 1u << bit;
      text += format_text(bytes % kBytesPerLine == 0 ? "\n   0x%02x," : " 0x%02x,", byte);
    }
  }
  XDestroyImage(image);
  text.pop_back();
  return replace_file(path, text + "};\n") == kOk ? kOk : kErrWrite;
}

}  // namespace qt7::plot
