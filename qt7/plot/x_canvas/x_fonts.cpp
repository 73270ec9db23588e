#include "qt7/plot/x_canvas/x_fonts.h"

#include <cstdio>

#include "qt7/plot/language/plot_fonts.h"

namespace qt7::plot {

XFonts::~XFonts() {
  for (const auto& [name, loaded] : by_x_name_) {
    if (loaded.font) XFreeFont(display_, loaded.font);
    if (loaded.set) XFreeFontSet(display_, loaded.set);
  }
}

XFonts::Loaded XFonts::load(const char* x_name) const {
  Loaded loaded;
  if (writes_japanese()) {
    char **missing = nullptr, *stand_in = nullptr;
    int count = 0;
    loaded.set = XCreateFontSet(display_, x_name, &missing, &count, &stand_in);
    for (int n = 0; n < count; ++n) std::printf(" Missing charset: %s\n", missing[n]);
    if (count > 0)
      std::printf("Printer Default string for missing charsets is: %s\n", stand_in ? stand_in : "");
    if (missing) XFreeStringList(missing);
    if (loaded.set) return loaded;
  }
  loaded.font = XLoadQueryFont(display_, x_name);
  if (!loaded.font) loaded.font = XLoadQueryFont(display_, "fixed");
  return loaded;
}

const XFonts::Loaded& XFonts::GetPlotFont(std::string_view name) {
  const auto [entry, is_new] = by_x_name_.try_emplace(x_font_name(GetPFIindex(name)));
  if (is_new) entry->second = load(entry->first.c_str());
  return entry->second;
}

void XFonts::GetPlotCharWidthHeight(std::string_view name, int& width, int& height) {
  if (name.ends_with('S')) name.remove_suffix(1);
  if (name.ends_with('B')) name.remove_suffix(1);
  const auto [font, set] = GetPlotFont(name);
  width = height = 0;
  if (set) {
    const XRectangle ink = XExtentsOfFontSet(set)->max_ink_extent;
    width = ink.width / 2;
    height = ink.height;
  } else if (font) {
    width = font->max_bounds.rbearing - font->min_bounds.lbearing - 1;
    height = font->max_bounds.ascent - font->min_bounds.descent;
  }
}

int XFonts::text_width(std::string_view name, std::string_view text) {
  const auto [font, set] = GetPlotFont(name);
  const int length = static_cast<int>(text.size());
  if (set) return XmbTextEscapement(set, text.data(), length);
  return font ? XTextWidth(font, text.data(), length) : 0;
}

}  // namespace qt7::plot
