#include "qt7/foundation/text/format_text.h"

#include <locale.h>

#include <charconv>
#include <cmath>
#include <cstdio>
#include <limits>

namespace qt7 {
namespace {

// Numbers are written with a decimal point whatever the program's locale says.
class PlainLocale {
 public:
  PlainLocale() : previous_(uselocale(plain())) {}
  ~PlainLocale() { uselocale(previous_); }
  PlainLocale(const PlainLocale&) = delete;

 private:
  static locale_t plain() {
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
  }
  locale_t previous_;
};

bool is_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool is_digit(char c) { return c >= '0' && c <= '9'; }

std::string_view without_leading_space(std::string_view text) {
  while (!text.empty() && is_space(text.front())) text.remove_prefix(1);
  return text;
}

std::string_view trimmed(std::string_view text) {
  text = without_leading_space(text);
  while (!text.empty() && is_space(text.back())) text.remove_suffix(1);
  return text;
}

// Reads the number that text begins with; gives the characters used, 0 when there is none. Words
// such as "inf" and "nan" are names to the operator, so they are no numbers here.
std::size_t scan_number(std::string_view text, double& value) {
  const std::size_t sign = !text.empty() && (text[0] == '+' || text[0] == '-');
  const std::string_view digits = text.substr(sign);
  if (digits.empty() || !(is_digit(digits[0]) || digits[0] == '.')) return 0;
  const auto [end, error] = std::from_chars(digits.begin(), digits.end(), value);
  if (error == std::errc::invalid_argument) return 0;
  if (error == std::errc::result_out_of_range) {
    // Too large or too small: the C library tells which.
    const PlainLocale plain;
    value = std::strtod(std::string(digits).c_str(), nullptr);
  }
  if (sign && text[0] == '-') value = -value;
  return static_cast<std::size_t>(end - text.begin());
}

// As scan_number; a number that is too large gives the largest one, and in_range says so.
std::size_t scan_integer(std::string_view text, long long& value, bool& in_range) {
  const std::size_t sign = !text.empty() && text[0] == '+';
  const std::string_view digits = text.substr(sign);
  if (sign && (digits.empty() || !is_digit(digits[0]))) return 0;
  const auto [end, error] = std::from_chars(digits.begin(), digits.end(), value);
  if (error == std::errc::invalid_argument) return 0;
  in_range = error == std::errc();
  if (!in_range)
    value = text[0] == '-' ? std::numeric_limits<long long>::min()
                           : std::numeric_limits<long long>::max();
  return static_cast<std::size_t>(end - text.begin());
}

}  // namespace

std::string format_text_list(const char* format, va_list values) {
  const PlainLocale plain;
  char first[512];
  va_list again;
  va_copy(again, values);
  const int length = vsnprintf(first, sizeof first, format, values);
  std::string text;
  if (length > 0 && length < static_cast<int>(sizeof first)) {
    text.assign(first, length);
  } else if (length > 0) {
    text.resize(length);
    vsnprintf(text.data(), text.size() + 1, format, again);
  }
  va_end(again);
  return text;
}

std::string format_text(const char* format, ...) {
  va_list values;
  va_start(values, format);
  std::string text = format_text_list(format, values);
  va_end(values);
  return text;
}

std::optional<double> parse_number(std::string_view text) {
  text = trimmed(text);
  double value = 0;
  if (text.empty() || scan_number(text, value) != text.size() || !std::isfinite(value)) return {};
  return value;
}

std::optional<long long> parse_integer(std::string_view text) {
  text = trimmed(text);
  long long value = 0;
  bool in_range = false;
  if (text.empty() || scan_integer(text, value, in_range) != text.size() || !in_range) return {};
  return value;
}

double leading_number(std::string_view text) {
  double value = 0;
  return scan_number(without_leading_space(text), value) ? value : 0;
}

int leading_integer(std::string_view text) {
  long long value = 0;
  bool in_range = false;
  if (!scan_integer(without_leading_space(text), value, in_range)) return 0;
  if (value > std::numeric_limits<int>::max()) return std::numeric_limits<int>::max();
  if (value < std::numeric_limits<int>::min()) return std::numeric_limits<int>::min();
  return static_cast<int>(value);
}

}  // namespace qt7
