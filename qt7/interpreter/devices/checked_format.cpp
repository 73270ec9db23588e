#include "qt7/interpreter/devices/checked_format.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"

namespace qt7 {
namespace {

constexpr int kWidestConversion = 200;
constexpr std::size_t kLongestConversion = 25;

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// The C library formats one value; the format it gets is made here and nowhere else.
template <typename Value>
std::string formatted(const FormatPiece& e, char letter, Value value) {
  std::string format = "%" + e.flags;
  if (e.width) format += std::to_string(e.width);
  if (e.precision >= 0) format += "." + std::to_string(e.precision);
  format += letter;
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"
  return format_text(format.c_str(), value);
#pragma GCC diagnostic pop
}

}  // namespace

FormatPiece CheckedFormat::next() {
  if (text_.empty() || text_ == "\\") return {};
  if (text_[0] == '%' && text_.size() > 1) return conversion();
  // An escape passes with the character behind it; what it means is up to the device.
  std::size_t length = text_[0] == '\\' ? 2 : text_.find_first_of("%\\", 1);
  if (text_[0] == '%') length = 1;
  FormatPiece element;
  element.kind = FormatPiece::literal;
  element.text = text_.substr(0, length);
  text_.remove_prefix(element.text.size());
  return element;
}

FormatPiece CheckedFormat::next_conversion() {
  const std::size_t start = text_.find('%');
  text_.remove_prefix(start == text_.npos ? text_.size() : start);
  return text_.size() > 1 ? conversion() : FormatPiece{};
}

int CheckedFormat::number(std::size_t& i) const {
  int value = 0;
  for (; i < text_.size() && is_digit(text_[i]); ++i)
    value = std::min(10 * value + (text_[i] - '0'), kWidestConversion);
  return value;
}

FormatPiece CheckedFormat::conversion() {
  constexpr std::string_view kFlags = "-+#0", kLengths = "hlLqjzt";
  FormatPiece e;
  std::size_t i = 1;
  for (; i < text_.size() && kFlags.find(text_[i]) != kFlags.npos; ++i)
    if (e.flags.find(text_[i]) == e.flags.npos) e.flags += text_[i];
  e.width = number(i);
  if (i < text_.size() && text_[i] == '.') e.precision = number(++i);
  while (i < text_.size() && kLengths.find(text_[i]) != kLengths.npos) ++i;
  if (i == text_.size() || text_[i] == ' ' || text_[i] == '%') {
    text_ = {};
    return {};
  }
  e.letter = text_[i];
  const bool known = std::string_view("sScdiouXxEefGg").find(e.letter) != std::string::npos;
  e.kind = known && i < kLongestConversion ? FormatPiece::conversion : FormatPiece::bad;
  text_.remove_prefix(i + 1);
  return e;
}

bool is_text(const FormatPiece& e) { return e.letter == 's' || e.letter == 'S'; }
bool is_real(const FormatPiece& e) {
  return std::string_view("EefGg").find(e.letter) != std::string::npos;
}

bool has_value(const Co& co, int slot) {
  if (slot >= std::min(co.num_args_act, kMaxArguments)) return false;
  const CoArg& argument = co.ar[slot];
  return argument.ArgError != kErrArgumentNotGiven && argument.ArgError != kErrArgumentEmpty &&
         !(argument.ArgKind == kPlainArgument && argument.arg.empty());
}

int format_value(const FormatPiece& e, Co& co, int slot, std::string& output) {
  const bool given = has_value(co, slot);
  if (is_text(e)) {
    std::string text;
    if (given)
      if (const int error = GetStringArg(co, slot, text)) return error;
    output += formatted(e, 's', text.c_str());
    return 0;
  }
  double value = 0;
  if (given) {
    if (const int error = MakeDouble(co, slot)) return error;
    value = co.ar[slot].u.d;
  }
  if (is_real(e)) {
    output += format_real(e, value);
  } else if (e.letter == 'c') {
    output += formatted(e, 'c', whole_number(value) & 0xff);
  } else {
    output += formatted(e, e.letter, whole_number(value));
  }
  return 0;
}

std::optional<FormatPiece> real_conversion(std::string_view format, std::size_t& length) {
  const std::size_t flags_end = std::min(format.find_first_not_of("-+#0 ", 1), format.size());
  const std::size_t letter = format.find_first_not_of("0123456789.l", flags_end);
  if (letter == format.npos) return {};
  length = letter + 1;
  // A blank is a flag here, where the language's own formats end with it.
  std::string written(format.substr(0, length));
  const bool blank = std::erase(written, ' ') > 0;
  FormatPiece piece = CheckedFormat(written).next();
  if (piece.kind != FormatPiece::conversion || !is_real(piece)) return {};
  if (blank) piece.flags += ' ';
  return piece;
}

std::string format_real(const FormatPiece& e, double value) {
  const std::string text = formatted(e, e.letter, value);
  const bool shows_zero = std::isfinite(value) && text.find_first_of("123456789") == text.npos;
  return shows_zero ? formatted(e, e.letter, 0.0) : text;
}

std::string format_numbers(std::string_view format, std::span<const int> numbers) {
  std::string text;
  CheckedFormat pieces(format);
  for (FormatPiece piece = pieces.next(); piece.kind != FormatPiece::end; piece = pieces.next()) {
    text += piece.text;
    if (piece.kind != FormatPiece::conversion || numbers.empty()) continue;
    text += formatted(piece, 'd', numbers.front());
    numbers = numbers.subspan(1);
  }
  return text;
}

}  // namespace qt7
