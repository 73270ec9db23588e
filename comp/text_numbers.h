// Numbers in text files, read alike whatever locale the host program has set.
#pragma once
#include <algorithm>
#include <charconv>
#include <string_view>
#include <vector>

namespace qt7::comp {

// Up to the first word that isn't wholly a number.
inline std::vector<double> numbers_in(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n";
  std::vector<double> numbers;
  for (std::size_t at = text.find_first_not_of(kBlanks); at != text.npos;) {
    const std::size_t end = std::min(text.find_first_of(kBlanks, at), text.size());
    double value = 0;
    const auto read =
        std::from_chars(text.data() + at + (text[at] == '+'), text.data() + end, value);
    if (read.ec != std::errc() || read.ptr != text.data() + end) break;
    numbers.push_back(value);
    at = text.find_first_not_of(kBlanks, end);
  }
  return numbers;
}

}  // namespace qt7::comp
