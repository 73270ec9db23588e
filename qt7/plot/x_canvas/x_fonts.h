// The plot fonts on one X display, each loaded at its first use.
#pragma once
#include <X11/Xlib.h>

#include <map>
#include <string>
#include <string_view>

namespace qt7::plot {

class XFonts {
 public:
  explicit XFonts(Display* display) : display_(display) {}
  ~XFonts();
  XFonts(const XFonts&) = delete;
  XFonts& operator=(const XFonts&) = delete;

  // A font set in Japanese, else a font. One that the display lacks becomes "fixed".
  struct Loaded {
    XFontStruct* font = nullptr;
    XFontSet set = nullptr;
  };
  const Loaded& GetPlotFont(std::string_view name);

  // The cell of a character in dots. Bold and proportional fonts measure as their plain one.
  void GetPlotCharWidthHeight(std::string_view name, int& width, int& height);
  int text_width(std::string_view name, std::string_view text);

 private:
  Loaded load(const char* x_name) const;

  Display* display_;
  std::map<std::string, Loaded> by_x_name_;
};

}  // namespace qt7::plot
