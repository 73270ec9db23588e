#include "iges/library/tokenizer.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/latin1.h"
#include "qt7/foundation/text/text.h"

namespace qt7::iges {
namespace {

// The eighth bit belongs to the letters of a text. Anywhere else it is some sender's parity.
bool has_parity(std::string_view text) {
  return std::ranges::any_of(text, [](char c) { return (c & 0x80) != 0; });
}
std::string without_parity(std::string_view text) {
  std::string plain(text);
  for (char& c : plain) c &= 0x7f;
  return plain;
}

std::string_view without_leading_blanks(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

// Double precision is written 1.5D3.
std::optional<double> finite_number(std::string_view text) {
  if (has_parity(text)) return finite_number(without_parity(text));
  const auto exponent = std::ranges::find_if(text, [](char c) { return c == 'D' || c == 'd'; });
  const std::optional<double> number =
      exponent == text.end() ? parse_number(text)
                             : parse_number(std::string(text.begin(), exponent) + 'E' +
                                            std::string(exponent + 1, text.end()));
  return number && std::isfinite(*number) ? number : std::nullopt;
}

// For a message, which is one short line.
std::string quoted(std::string_view text) {
  std::string shown(StripTrailing(text.substr(0, 16)));
  std::ranges::replace_if(
      shown, [](char c) { return c < ' ' || c > '~'; }, '?');
  return '"' + shown + '"';
}

}  // namespace

bool Tokenizer::at_end() const {
  return !fault_.empty() || (cursor_ < text_.size() && text_[cursor_] == delimiters_.termin);
}

void Tokenizer::fail(std::string fault) {
  if (fault_.empty()) fault_ = std::move(fault);
}

void Tokenizer::advance_to_delimiter(bool or_hollerith) {
  for (; cursor_ < text_.size(); ++cursor_) {
    const char c = text_[cursor_];
    if (c == delimiters_.delim || c == delimiters_.termin || (or_hollerith && c == 'H')) return;
  }
  fail("the record delimiter is missing");
}

Tokenizer::Token Tokenizer::gettoken(bool may_be_its_own_delimiter) {
  if (at_end()) return {};
  const std::size_t start = cursor_;
  advance_to_delimiter(true);
  if (!fault_.empty()) return {};
  Token token{without_leading_blanks(text_.substr(start, cursor_ - start))};

  if (text_[cursor_] == 'H') {
    const int length = leading_integer(token.text);
    if (length < 0 || static_cast<std::size_t>(length) >= text_.size() - cursor_) {
      fail("a string of " + quoted(token.text) + " characters doesn't fit");
      return {};
    }
    token = {text_.substr(cursor_ + 1, static_cast<std::size_t>(length)), true};
    cursor_ += 1 + token.text.size();
    if (may_be_its_own_delimiter && length > 0 && text_.substr(cursor_, 1) == token.text) {
      ++cursor_;
      return token;
    }
    advance_to_delimiter(false);
  }
  if (!at_end()) ++cursor_;
  return token;
}

template <typename Kind>
Kind Tokenizer::not_given() const {
  Kind parameter;
  parameter.flag = at_end() ? kEnded : kEmpty;
  return parameter;
}

IgesInt Tokenizer::as_integer(const Token& token) {
  if (token.text.empty()) return not_given<IgesInt>();
  if (has_parity(token.text)) return as_integer({without_parity(token.text)});
  const std::string_view digits = token.text.substr(token.text[0] == '+');
  int32_t value = 0;
  const bool too_large =
      std::from_chars(digits.begin(), digits.end(), value).ec == std::errc::result_out_of_range;
  // The lowest integer could not be negated.
  if (too_large || value == INT32_MIN) {
    fail(quoted(token.text) + " is too large");
    return 0;
  }
  return value;
}

IgesText Tokenizer::as_text(const Token& token) const {
  return token.text.empty() ? not_given<IgesText>() : IgesText(latin1_if_utf8(token.text));
}

void Tokenizer::get(IgesInt& integer) { integer = as_integer(gettoken()); }

void Tokenizer::get(IgesText& text) { text = as_text(gettoken()); }

void Tokenizer::get(IgesReal& real) {
  const Token token = gettoken();
  real = not_given<IgesReal>();
  if (token.text.empty() && !token.hollerith) return;
  if (const auto number = finite_number(token.text); number && !token.hollerith)
    real = *number;
  else
    fail(quoted(token.text) + " is not a number");
}

IgesVari Tokenizer::getunkn() {
  if (at_end()) return {};
  const Token token = gettoken();
  if (token.hollerith) return as_text(token);
  if (token.text.find_first_of(".dDeE") == std::string_view::npos) return as_integer(token);
  const auto number = finite_number(token.text);
  if (!number) fail(quoted(token.text) + " is not a number");
  return IgesReal(number.value_or(0));
}

void Tokenizer::get_delimiters(IgesText& delim, IgesText& termin) {
  delim = as_text(gettoken(true));
  if (delim.given()) delimiters_.delim = delim.value[0];
  // A file that takes ";" for its parameters is about to name another record delimiter.
  if (delimiters_.termin == delimiters_.delim) delimiters_.termin = '\0';
  get(termin);
  delimiters_.termin = termin.given() ? termin.value[0] : Delimiters().termin;
}

void Tokenizer::skip_to_record_delimiter() {
  while (!at_end()) gettoken();
}

}  // namespace qt7::iges
