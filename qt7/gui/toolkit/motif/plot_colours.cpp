#include "qt7/gui/toolkit/motif/plot_colours.h"

#include <X11/Intrinsic.h>

#include <algorithm>
#include <vector>

#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/switch_db.h"
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostColors = 149;
constexpr const char* kWithoutFile[] = {"black",       "white", "yellow", "red",
                                        "ForestGreen", "blue",  "grey",   "cyan"};

using Pixels = std::vector<Pixel>;
Pixels own, english;

bool allocate(const char* x_color, Pixel& pixel) {
  XColor color, exact;
  if (!XAllocNamedColor(toolkit().display, toolkit().colormap, x_color, &color, &exact))
    return false;
  pixel = color.pixel;
  return true;
}

// Entry 0 stands for "no colour" and looks like the first one.
Pixels read_pixels(char language) {
  Pixels pixels(1);
  for (const PlotColor& color : read_plot_colors(language)) {
    if (pixels.size() > kMostColors) break;
    Pixel pixel = 0;
    const bool found = allocate(color.x_color.c_str(), pixel) ||
                       (color.alternate != "*" && allocate(color.alternate.c_str(), pixel));
    if (!found) lprintf(trace::kLevel, "no X colour for %s\n", color.name.c_str());
    pixels.push_back(pixel);
  }
  if (pixels.size() > 1) pixels[0] = pixels[1];
  return pixels;
}

}  // namespace

void InitPlotColorMap() {
  own = read_pixels(language_letter());
  english.clear();
  if (own.size() == 1) {
    for (const char* name : kWithoutFile) {
      own.push_back(0);
      allocate(name, own.back());
    }
    own[0] = own[1];
  } else if (language_letter() != 'e') {
    english = read_pixels('e');
  }
}

unsigned long GetPlotColorPixel(std::string_view color_name) {
  bool is_english = false;
  const std::size_t place = PlotColorSwitchOffset(color_name, &is_english);
  const Pixels& pixels = is_english ? english : own;
  return pixels.empty() ? 0 : pixels[std::min(place, pixels.size() - 1)];
}

}  // namespace qt7
