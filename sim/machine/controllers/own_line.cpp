#include "sim/machine/controllers/own_line.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "qt7/foundation/text/format_text.h"

namespace qt7::sim {

std::optional<OwnLine> OwnLine::read(std::string_view text) {
  if (!text.starts_with('N')) return std::nullopt;
  OwnLine line;
  while (!text.empty()) {
    if (!std::isalpha(static_cast<unsigned char>(text[0]))) return std::nullopt;
    const std::size_t end = std::min(text.find_first_not_of("0123456789ABCDEF", 1), text.size());
    line.digits_[text[0]] = text.substr(1, end - 1);
    text.remove_prefix(end);
  }
  return line;
}

int32_t OwnLine::operator[](char letter) const {
  const Rack::Bytes b = bytes(letter);
  return static_cast<int32_t>(b[0] | b[1] << 8 | b[2] << 16 | uint32_t{b[3]} << 24);
}

Rack::Bytes OwnLine::bytes(char letter) const {
  Rack::Bytes bytes{};
  std::string_view digits = has(letter) ? std::string_view(digits_.at(letter)) : "";
  for (uint8_t& byte : bytes) {
    const std::size_t count = std::min<std::size_t>(digits.size(), 2);
    std::from_chars(digits.end() - count, digits.end(), byte, 16);
    digits.remove_suffix(count);
  }
  return bytes;
}

std::string hex_field(char letter, const Rack::Bytes& bytes) {
  std::string digits;
  for (const uint8_t byte : bytes) digits.insert(0, format_text("%02X", byte));
  return letter + digits.erase(0, digits.find_first_not_of('0'));
}

}  // namespace qt7::sim
