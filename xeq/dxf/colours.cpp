#include "xeq/dxf/colours.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace qt7::dxf {
namespace {

// Not the colours that other programs show for these numbers, but stored models rely on them.
constexpr const char* colors[] = {"BLACK",   "BLUE",   "GREEN",   "CYAN",          "RED",
                                  "MAGENTA", "BROWN",  "DIMGRAY", "DARKSLATEGRAY", "LTBLUE",
                                  "LTGREEN", "LTCYAN", "PINK",    "VIOLETRED",     "YELLOW",
                                  "WHITE",   "NONE"};

}  // namespace

const char* GetColorName(int number) {
  const long long row = std::llabs(number);
  return colors[row < std::ssize(colors) ? row : 0];
}

int ChangeColor(std::string_view name) {
  const auto found = std::find(std::begin(colors), std::end(colors), name);
  return found == std::end(colors) ? 0 : static_cast<int>(found - colors);
}

}  // namespace qt7::dxf
