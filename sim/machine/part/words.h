// Lines of a word and its numbers, as part files, scripts and people give them to the machine.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::sim {

// Takes the next word off the line; empty at its end.
std::string_view take_word(std::string_view& line);
bool take_if(std::string_view& line, std::string_view word);
std::string_view trimmed(std::string_view text);
std::optional<double> number_of(std::string_view word);  // wholly a finite number

class Numbers {
 public:
  Numbers() = default;
  explicit Numbers(std::vector<double> values) : values_(std::move(values)) {}
  // Those of a text that fits a form like "X Y Z R [DEPTH] [FORM]": what stands in a pair of
  // brackets may be left out, with everything behind it.
  static std::optional<Numbers> read(std::string_view text, std::string_view form);

  std::size_t size() const { return values_.size(); }
  double operator[](std::size_t i) const { return i < size() ? values_[i] : 0; }
  Vec3 triple(std::size_t first) const {
    return {(*this)[first], (*this)[first + 1], (*this)[first + 2]};
  }

 private:
  std::vector<double> values_;
};

// Hands each line, without comment and unless it is blank, to `take`, which answers what is wrong
// with it. Empty, or the first complaint with the file's name and the line's number.
template <typename Take>
std::string for_lines(std::string_view text, std::string_view name, Take take) {
  for (int number = 1; !text.empty(); ++number) {
    const std::string_view whole = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(whole.size() + 1, text.size()));
    const std::string_view line = trimmed(whole.substr(0, whole.find('#')));
    if (line.empty()) continue;
    if (const std::string wrong = take(line); !wrong.empty())
      return std::string(name) + ':' + std::to_string(number) + ": " + wrong;
  }
  return {};
}

}  // namespace qt7::sim
