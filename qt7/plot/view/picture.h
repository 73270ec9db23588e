// What a plot window shows: a pixmap that is drawn into and copied to the window, and a label in
// front of it that leaves no trace.
#pragma once
#include <memory>
#include <span>
#include <vector>

#include "qt7/plot/x_canvas/x_canvas.h"

namespace qt7::plot {

class Picture {
 public:
  // With `grows_with_screen`, type and lines are those of an 800 x 600 screen, enlarged.
  Picture(::Window window, int width, int height, bool grows_with_screen);
  ~Picture();

  XCanvas& canvas() { return *canvas_; }
  void repaint();
  // No lines: no label. It is kept inside the window; gives its box.
  DotBox show_label(Dot corner, bool stands_on_corner, const std::string& font,
                    std::span<const std::string> lines);

 private:
  void copy(const DotBox& box);
  void draw_label();

  Display* display_;
  ::Window window_;
  int width_, height_;
  ::Pixmap pixmap_;
  GC gc_;
  std::unique_ptr<XCanvas> canvas_, in_front_;
  struct Label {
    DotBox box;
    std::string font;
    std::vector<std::string> lines;
  } label_;
};

}  // namespace qt7::plot
