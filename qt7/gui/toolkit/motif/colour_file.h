// The colour file of an installation: named pairs of colours, what classes of widgets look like,
// and the pairs behind the colour letters.
#pragma once
#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

inline constexpr long kNotSet = -1;

struct ColorPair {
  std::string name;
  long foreground = kNotSet, background = kNotSet;
  int number = -1;
};

struct ClassColors {
  std::string color_class;
  long foreground = kNotSet, background = kNotSet;
  std::string icon;
  int shadow_thickness = -1;
  long top_shadow = kNotSet, bottom_shadow = kNotSet;
};

struct LetterColors {
  long foreground = kNotSet, background = kNotSet;
  long top_shadow = kNotSet, bottom_shadow = kNotSet;
  std::array<int, 3> shadow_thickness = {-1, -1, -1};
};

struct StandardColor {
  std::string name;
  std::string plot_color;
};

class ColorFile {
 public:
  // Gives the pixel of a plot colour's name.
  using PlotPixel = std::function<long(std::string_view)>;
  explicit ColorFile(PlotPixel plot_pixel) : plot_pixel_(std::move(plot_pixel)) {}

  void read(std::string_view file_name, std::string_view text);
  // kind 'S': the pair's number. Otherwise the pixel of the pair, or of the plot colour.
  long value(char kind, std::string_view color_word, int which) const;
  const ClassColors* of_class(std::string_view color_class) const;

  std::array<StandardColor, 11> standard = {{{"WHITE", "WHITE"},
                                             {"GRAY", "GRAY"},
                                             {"DIMGRAY", "BLACK"},
                                             {"BLACK", "BLACK"},
                                             {"GREEN", "GREEN"},
                                             {"FORESTGREEN", "GREEN"},
                                             {"RED", "RED"},
                                             {"YELLOW", "YELLOW"},
                                             {"CYAN", "CYAN"},
                                             {"BROWN", "BLACK"},
                                             {"BLUE", "BLUE"}}};
  std::array<LetterColors, 26> letters;
  std::vector<ColorPair> pairs;
  std::vector<ClassColors> classes;

 private:
  void read_line(const std::vector<std::string_view>& words);

  PlotPixel plot_pixel_;
  std::string file_name_;
  int line_ = 0;
};

}  // namespace qt7
