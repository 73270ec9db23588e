#include "qt7/gui/toolkit/motif/colour_file.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostPairs = 200, kMostClasses = 500, kLongestName = 31, kMostWords = 8;
constexpr std::size_t kLongestLine = 198;

int number_of(std::string_view word) { return std::atoi(std::string(word).c_str()); }

bool is_given(const std::vector<std::string_view>& words, std::size_t i) {
  return i < words.size() && !words[i].starts_with('?');
}

}  // namespace

long ColorFile::value(char kind, std::string_view word, int which) const {
  if (word.starts_with('-')) {
    word.remove_prefix(1);
    which = !which;
  }
  const auto pair = std::find_if(pairs.begin(), pairs.end(), [word](const ColorPair& p) {
    return p.name == word.substr(0, kLongestName);
  });
  if (kind == 'S') return pair == pairs.end() ? -1 : pair->number;
  if (pair != pairs.end()) return which == 0 ? pair->foreground : pair->background;
  if (!word.empty() && std::islower(static_cast<unsigned char>(word[0])))
    std::printf("Color File '%s', line %d: Could not find '%s'\n", file_name_.c_str(), line_,
                std::string(word).c_str());
  return plot_pixel_(word);
}

const ClassColors* ColorFile::of_class(std::string_view color_class) const {
  const auto found = std::find_if(classes.begin(), classes.end(), [&](const ClassColors& c) {
    return c.color_class == color_class.substr(0, kLongestName);
  });
  return found == classes.end() ? nullptr : &*found;
}

void ColorFile::read_line(const std::vector<std::string_view>& words) {
  const char kind = words[0][0];
  if ((kind == 'b' || kind == 'f') && words.size() >= 4 && pairs.size() < kMostPairs) {
    ColorPair pair{std::string(words[1].substr(0, kLongestName)), value('C', words[2], 0),
                   value('C', words[3], 1)};
    if (words.size() > 4) pair.number = number_of(words[4]);
    pairs.push_back(pair);
  } else if (kind == 'c' && words.size() >= 3 && classes.size() < kMostClasses) {
    ClassColors colors{.color_class = std::string(words[1].substr(0, kLongestName)), .icon = {}};
    if (is_given(words, 2)) {
      colors.foreground = value('C', words[2], 0);
      colors.background = value('C', words[2], 1);
    }
    if (is_given(words, 3)) colors.icon = words[3];
    if (is_given(words, 4)) {
      colors.shadow_thickness = static_cast<int>(value('S', words[4], 0));
      colors.top_shadow = value('C', words[4], 0);
      colors.bottom_shadow = value('C', words[4], 1);
    }
    classes.push_back(colors);
  } else if (kind == 'o' && words.size() == 3) {
    for (StandardColor& color : standard)
      if (color.name == words[1]) color.plot_color = words[2];
  } else if (kind >= 'A' && kind <= 'Z' && words.size() >= 3) {
    LetterColors& letter = letters[kind - 'A'];
    long* const colors[] = {&letter.foreground, &letter.background, &letter.top_shadow,
                            &letter.bottom_shadow};
    for (std::size_t i = 0; i < 4; ++i)
      if (is_given(words, i + 1)) *colors[i] = value('C', words[i + 1], i % 2);
    for (std::size_t i = 0; i < 3; ++i)
      if (is_given(words, i + 5)) letter.shadow_thickness[i] = number_of(words[i + 5]);
  }
}

void ColorFile::read(std::string_view file_name, std::string_view text) {
  *this = ColorFile(plot_pixel_);  // nothing stays of the file before
  file_name_ = file_name;
  for (const std::string_view line : split_lines(text)) {
    ++line_;
    if (line.starts_with('!')) continue;
    std::vector<std::string_view> words = split_words(line.substr(0, kLongestLine));
    if (words.empty()) continue;
    if (words[0] == "exit") break;
    words.resize(std::min(words.size(), kMostWords));
    read_line(words);
  }
  lprintf(trace::kLevel, "FgBgColorsCt = %d; OverRideCt = %d\n", static_cast<int>(pairs.size()),
          static_cast<int>(classes.size()));
}

}  // namespace qt7
