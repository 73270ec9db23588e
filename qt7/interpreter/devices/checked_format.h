// Formats that an operator writes or a translator has worded. They never reach the C library as
// they are: they are taken apart, and each conversion is checked and built anew.
#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

struct FormatPiece {
  enum Kind { end, literal, conversion, bad } kind = end;
  std::string_view text;  // a literal's
  std::string flags;
  int width = 0;
  int precision = -1;
  char letter = '\0';
};

class CheckedFormat {
 public:
  explicit CheckedFormat(std::string_view text)
      : text_(text.substr(0, text.find_first_of(std::string_view("\n\r\0", 3)))) {}

  FormatPiece next();
  FormatPiece next_conversion();

 private:
  int number(std::size_t& i) const;
  FormatPiece conversion();

  std::string_view text_;
};

bool is_text(const FormatPiece& conversion);
bool is_real(const FormatPiece& conversion);

bool has_value(const Co& co, int slot);
// Appends the argument's value. A conversion without a value formats an empty text or 0.
[[nodiscard]] int format_value(const FormatPiece& conversion, Co& co, int slot,
                               std::string& output);

// The conversion at the front of a format and its length, if it takes a double and nothing else.
std::optional<FormatPiece> real_conversion(std::string_view format, std::size_t& length);
std::string format_real(const FormatPiece& conversion, double value);  // no sign on a zero

// The format with whole numbers in the places of its conversions.
std::string format_numbers(std::string_view format, std::span<const int> numbers);

}  // namespace qt7
