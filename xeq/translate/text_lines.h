// A foreign text, line by line and word by word, without copies.
#pragma once
#include <algorithm>
#include <string_view>

namespace qt7 {

class TextLines {
 public:
  // Other systems mark the beginning of a text, or its end.
  explicit TextLines(std::string_view text) : rest_(text) {
    if (rest_.starts_with("\xef\xbb\xbf")) rest_.remove_prefix(3);
    const std::size_t last = rest_.find_last_not_of("\x1a\r\n");
    rest_ = rest_.substr(0, rest_.find('\x1a', last + 1));
  }

  // Without its line end. False after the last line.
  bool next(std::string_view& line) {
    if (rest_.empty()) return false;
    line = rest_.substr(0, rest_.find('\n'));
    rest_.remove_prefix(std::min(line.size() + 1, rest_.size()));
    while (line.ends_with('\r')) line.remove_suffix(1);
    ++number_;
    return true;
  }
  int number() const { return number_; }  // of the latest line, from 1

 private:
  std::string_view rest_;
  int number_ = 0;
};

// Takes the next word from the front of the text; empty when there is none.
inline std::string_view take_word(std::string_view& text, std::string_view separators = " ,\t") {
  text.remove_prefix(std::min(text.find_first_not_of(separators), text.size()));
  const std::string_view word = text.substr(0, text.find_first_of(separators));
  text.remove_prefix(word.size());
  return word;
}

}  // namespace qt7
