#include "sim/machine/part/words.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace qt7::sim {
namespace {

constexpr std::string_view kBlanks = " \t\r";

}  // namespace

std::string_view trimmed(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

std::string_view take_word(std::string_view& line) {
  line = trimmed(line);
  const std::string_view word = line.substr(0, line.find_first_of(kBlanks));
  line = trimmed(line.substr(word.size()));
  return word;
}

bool take_if(std::string_view& line, std::string_view word) {
  std::string_view rest = line;
  if (take_word(rest) != word) return false;
  line = rest;
  return true;
}

std::optional<double> number_of(std::string_view word) {
  if (word.starts_with('+')) word.remove_prefix(1);
  double value = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(value))
    return std::nullopt;
  return value;
}

std::optional<Numbers> Numbers::read(std::string_view text, std::string_view form) {
  constexpr double kLargest = 1e6;
  std::vector<double> values;
  while (!trimmed(text).empty()) {
    const std::optional<double> value = number_of(take_word(text));
    if (!value || std::abs(*value) > kLargest || take_word(form).empty()) return std::nullopt;
    values.push_back(*value);
  }
  if (!form.empty() && !form.starts_with('[')) return std::nullopt;
  return Numbers(std::move(values));
}

}  // namespace qt7::sim
