#include "qt7/plot/view/picture.h"

#include <X11/Xft/Xft.h>

#include <algorithm>
#include <map>

#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/toolkit/motif/plot_colours.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/plot/language/plot_fonts.h"

namespace qt7::plot {
namespace {

constexpr int kInk = 1, kPaper = 2;  // plot colours
constexpr int kLabelMargin = 3;

int type_height(int font_entry) {
  constexpr int kHeights[] = {10, 12, 14, 14, 18, 18,
                              20, 20, 24, 24, 34, 34};  // of two entries each
  return kHeights[std::min(font_entry, kStandardFonts - 1) / 2];
}

// The display's own fonts come in a few sizes only; smooth type has any.
class EnlargedCanvas : public XCanvas {
 public:
  EnlargedCanvas(Display* display, ::Pixmap pixmap, int width, int height)
      : XCanvas(display, pixmap, width, height, plot_color_pixel(kPaper), plot_color_pixel),
        display_(display),
        draw_(XftDrawCreate(display, pixmap, DefaultVisual(display, DefaultScreen(display)),
                            toolkit().colormap)) {
    set_thinnest_line(scaled(1));
  }

  ~EnlargedCanvas() override {
    for (const auto& [height, font] : faces_)
      if (font) XftFontClose(display_, font);
    XftDrawDestroy(draw_);
  }

  void text(const Pen& pen, Dot start, const std::string& text) override {
    XftFont* const font = writes_japanese() ? nullptr : face(type_height(GetPFIindex(pen.font)));
    if (!font) return XCanvas::text(pen, start, text);
    XColor ink = {};
    ink.pixel = plot_color_pixel(pen.colour);
    XQueryColor(display_, toolkit().colormap, &ink);
    const XftColor colour = {ink.pixel, {ink.red, ink.green, ink.blue, 0xffff}};
    XftDrawString8(draw_, &colour, font, dround(start.x), dround(start.y),
                   reinterpret_cast<const FcChar8*>(text.data()), static_cast<int>(text.size()));
  }

 private:
  XftFont* face(int height) {
    XftFont*& font = faces_[height];
    const std::string name = format_text("DejaVu Sans Mono,monospace:pixelsize=%d",
                                         static_cast<int>(height * scale_factor()));
    if (!font) font = XftFontOpenName(display_, DefaultScreen(display_), name.c_str());
    return font;
  }

  Display* display_;
  XftDraw* draw_;
  std::map<int, XftFont*> faces_;
};

std::unique_ptr<XCanvas> plain_canvas(Drawable drawable, int width, int height) {
  return std::make_unique<XCanvas>(toolkit().display, drawable, width, height,
                                   plot_color_pixel(kPaper), plot_color_pixel);
}

}  // namespace

Picture::Picture(::Window window, int width, int height, bool grows_with_screen)
    : display_(toolkit().display),
      window_(window),
      width_(width),
      height_(height),
      pixmap_(XCreatePixmap(display_, window, width, height,
                            DefaultDepth(display_, DefaultScreen(display_)))),
      gc_(XCreateGC(display_, window, 0, nullptr)),
      canvas_(grows_with_screen ? std::make_unique<EnlargedCanvas>(display_, pixmap_, width, height)
                                : plain_canvas(pixmap_, width, height)),
      in_front_(plain_canvas(window, width, height)) {
  XSetGraphicsExposures(display_, gc_, False);
}

Picture::~Picture() {
  canvas_.reset();
  XFreeGC(display_, gc_);
  XFreePixmap(display_, pixmap_);
}

void Picture::copy(const DotBox& box) {
  const int x = dround(box.x), y = dround(box.y);
  XCopyArea(display_, pixmap_, window_, gc_, x, y, dround(box.width) + 1, dround(box.height) + 1, x,
            y);
}

void Picture::repaint() {
  copy({0, 0, width_ - 1.0, height_ - 1.0});
  draw_label();
  XFlush(display_);
}

DotBox Picture::show_label(Dot corner, bool stands_on_corner, const std::string& font,
                           std::span<const std::string> lines) {
  if (!label_.lines.empty()) copy(label_.box);
  label_ = {{}, font, {lines.begin(), lines.end()}};
  if (lines.empty()) return {};
  int cell_width, cell_height, widest = 0;
  in_front_->fonts().GetPlotCharWidthHeight(font, cell_width, cell_height);
  for (const std::string& line : lines)
    widest = std::max(widest, in_front_->fonts().text_width(font, line));
  DotBox& box = label_.box;
  box.width = widest + 2 * kLabelMargin;
  box.height = lines.size() * cell_height + 2 * kLabelMargin;
  const double top = stands_on_corner ? corner.y - box.height : corner.y;
  box.x = std::max(std::min(corner.x, width_ - box.width - 1), 0.0);
  box.y = std::max(std::min(top, height_ - box.height - 1), 0.0);
  draw_label();
  return box;
}

void Picture::draw_label() {
  if (label_.lines.empty()) return;
  const DotBox& box = label_.box;
  const Pen pen = {.colour = kInk, .font = label_.font};
  in_front_->rectangle({.colour = kPaper, .font = ""}, box, true);
  in_front_->rectangle(pen, box, false);
  const double step = (box.height - 2 * kLabelMargin) / label_.lines.size();
  for (double y = box.y + step; const std::string& line : label_.lines) {
    in_front_->text(pen, {box.x + kLabelMargin, y}, line);
    y += step;
  }
}

}  // namespace qt7::plot
