// A plot on an X pixmap of any depth, with Xlib alone: the plot window's picture, a printer's page.
#pragma once
#include <X11/Xlib.h>

#include <functional>
#include <optional>
#include <string_view>

#include "qt7/plot/language/canvas.h"
#include "qt7/plot/x_canvas/x_fonts.h"

namespace qt7::plot {

class XCanvas : public Canvas {
 public:
  using PixelOfColour = std::function<unsigned long(int plot_colour)>;

  // The pixmap is the caller's, and outlives the canvas. It is filled with the background.
  XCanvas(Display* display, Pixmap pixmap, int width, int height, unsigned long background,
          PixelOfColour pixel_of);
  ~XCanvas() override;

  void line(const Pen& pen, Dot from, Dot to) override;
  void arc(const Pen& pen, const DotBox& box, double start_deg, double extent_deg,
           bool filled) override;
  void rectangle(const Pen& pen, const DotBox& box, bool filled) override;
  void text(const Pen& pen, Dot base_line_start, const std::string& text) override;
  void bitmap(const Bitmap& bitmap, Dot corner, bool stands_on_corner) override;
  void clip(const DotBox& box) override;

  void set_thinnest_line(int dots) { thinnest_line_ = dots; }
  // The dots of a bitmap's pixel, across and down.
  void set_bitmap_pixel(Point dots) { bitmap_pixel_ = dots; }
  // What is drawn twice while this is on is gone again.
  void set_exclusive(bool on);
  // An X bitmap file whose set bits are the dots that differ from the background. 0 or kErrWrite.
  [[nodiscard]] int save_bitmap(std::string_view path, const DotBox& box) const;

  XFonts& fonts() { return fonts_; }

 private:
  void take(const Pen& pen);
  void take_colour(int colour);
  void large_arc(const Pen& pen, const DotBox& box, double start_deg, double extent_deg,
                 bool filled);
  Pixmap enlarged(Pixmap picture, unsigned& width, unsigned& height) const;
  DotBox whole() const { return {0, 0, 1.0 * width_, 1.0 * height_}; }
  DotBox reach() const;

  Display* display_;
  Pixmap pixmap_;
  int width_, height_;
  unsigned long background_;
  PixelOfColour pixel_of_;
  GC gc_;
  XFonts fonts_;
  int dashes_ = kSolid;  // whose pattern the context has
  int thinnest_line_ = 1;
  Point bitmap_pixel_ = {1, 1};
  bool exclusive_ = false;
};

}  // namespace qt7::plot
