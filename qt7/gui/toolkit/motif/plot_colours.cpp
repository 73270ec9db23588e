#include "qt7/gui/toolkit/motif/plot_colours.h"

#include <X11/Intrinsic.h>

#include <algorithm>
#include <vector>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {
namespace {

constexpr const char* kLog = "/u/tmp/colors";
constexpr std::size_t kMostColors = 149;
constexpr const char* kWithoutFile[] = {"black",       "white", "yellow", "red",
                                        "ForestGreen", "blue",  "grey",   "cyan"};

using Pixels = std::vector<Pixel>;
Pixels own, english;

struct Allocation {
  XColor wanted = {}, got = {};
  bool found;

  explicit Allocation(const std::string& x_color)
      : found(XAllocNamedColor(toolkit().display, toolkit().colormap, x_color.c_str(), &got,
                               &wanted)) {}
  bool is_exact() const {
    return found && wanted.red == got.red && wanted.green == got.green && wanted.blue == got.blue;
  }
};

// A colour that can't be had keeps its place, so that the others keep their numbers.
Pixel allocate(const PlotColor& color, std::string& log) {
  log += format_text("%-20s %-20s", color.name.c_str(), color.x_color.c_str());
  Allocation allocation(color.x_color);
  if (!allocation.found && color.alternate == "*") {
    log += " failed, no alternate available\n";
    return 0;
  }
  if (!allocation.found) {
    allocation = Allocation(color.alternate);
    log += (allocation.found ? " failed, using alternate " : " failed, so did alternate ") +
           color.alternate + " ";
  }
  const XColor &wanted = allocation.wanted, &got = allocation.got;
  if (!allocation.is_exact())
    log += format_text("[%d %d] [%d %d] [%d %d]", wanted.red, got.red, wanted.green, got.green,
                       wanted.blue, got.blue);
  log += '\n';
  return got.pixel;
}

// Entry 0 stands for "no colour" and looks like the first one.
Pixels read_pixels(char language, std::string& log) {
  Pixels pixels(1);
  for (const PlotColor& color : read_plot_colors(language))
    if (pixels.size() <= kMostColors) pixels.push_back(allocate(color, log));
  if (pixels.size() > 1) pixels[0] = pixels[1];
  return pixels;
}

Pixel pixel_at(const Pixels& pixels, std::size_t place) {
  return pixels.empty() ? 0 : pixels[std::min(place, pixels.size() - 1)];
}

}  // namespace

void InitPlotColorMap() {
  std::string log;
  own = read_pixels(language_letter(), log);
  english.clear();
  // English names are known in every language, also in one without a colour file.
  if (std::string unlogged; language_letter() != 'e') english = read_pixels('e', unlogged);
  if (own.size() == 1) {
    for (const char* name : kWithoutFile) own.push_back(Allocation(name).got.pixel);
    own[0] = own[1];
    return;
  }
  if (FILE* file = open_scratch(kLog, "w")) {
    std::fputs(log.c_str(), file);
    std::fclose(file);
  }
}

unsigned long GetPlotColorPixel(std::string_view color_name) {
  bool is_english = false;
  const std::size_t place = PlotColorSwitchOffset(color_name, &is_english);
  return pixel_at(is_english ? english : own, place);
}

unsigned long plot_color_pixel(int number) { return pixel_at(own, std::max(number, 0)); }

}  // namespace qt7
