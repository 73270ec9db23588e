// Formatted text of any length, and numbers that never follow the locale.
#pragma once
#include <cstdarg>
#include <optional>
#include <string>
#include <string_view>

namespace qt7 {

// As sprintf, without a buffer to overrun. Formats are literals of the program, never outside text.
std::string format_text(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string format_text_list(const char* format, va_list values)
    __attribute__((format(printf, 1, 0)));

// The number that the whole text (blanks around it apart) spells, with a decimal point.
std::optional<double> parse_number(std::string_view text);
std::optional<long long> parse_integer(std::string_view text);

// The leading number of a text as the C library reads it, 0 when there is none.
double leading_number(std::string_view text);
int leading_integer(std::string_view text);

}  // namespace qt7
