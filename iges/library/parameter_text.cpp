#include "iges/library/parameter_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace qt7::iges {
namespace {

constexpr double kTinyFraction = 0.0001;

std::string digits(double value, std::chars_format format, int decimals) {
  char text[400];  // the largest real has 309 digits before its point
  return {text, std::to_chars(text, std::end(text), value, format, decimals).ptr};
}

}  // namespace

std::string fmtreal(double value, int decimals) {
  std::string text = digits(value, std::chars_format::fixed, decimals);
  text.erase(text.find_last_not_of('0') + 1);
  return text == "-0." ? "0." : text;
}

std::string fmtcoef(double value, int decimals) {
  const double fraction = std::abs(value - std::trunc(value));
  if (fraction == 0 || fraction >= kTinyFraction) return fmtreal(value, decimals);
  std::string text = digits(value, std::chars_format::scientific, decimals);
  std::ranges::replace(text, 'e', 'E');
  return text;
}

std::string fmttext(std::string_view text) {
  return text.empty() ? "" : std::to_string(text.size()) + 'H' + std::string(text);
}

void PackedList::add(std::string_view parameter) {
  if (parameter.size() + 1 > room()) text_.append(room(), ' ');
  text_ += parameter;
  text_ += delimiters_.delim;
}

std::vector<std::string_view> PackedList::close() {
  text_.back() = delimiters_.termin;
  text_.append(room(), ' ');
  std::vector<std::string_view> pieces;
  for (std::size_t at = 0; at < text_.size(); at += columns_)
    pieces.push_back(std::string_view(text_).substr(at, columns_));
  return pieces;
}

}  // namespace qt7::iges
