#include "qt7/foundation/text/latin1.h"

#include <bit>

namespace qt7 {
namespace {

constexpr char32_t kByteOrderMark = 0xfeff;
constexpr struct {
  char32_t letter;
  char like;
} kLikes[] = {{0x3bc, '\xb5'}, {0x2300, '\xd8'}, {0x2205, '\xd8'}, {0x2212, '-'},
              {0x2013, '-'},   {0x2014, '-'},    {0x2018, '\''},   {0x2019, '\''}};

char latin1_of(char32_t letter) {
  for (const auto& row : kLikes)
    if (row.letter == letter) return row.like;
  return letter < 0x100 ? static_cast<char>(letter) : '?';
}

}  // namespace

std::string latin1_if_utf8(std::string_view bytes) {
  std::string text;
  for (std::size_t i = 0; i < bytes.size();) {
    const unsigned char first = bytes[i++];
    const int length = std::countl_one(first);
    if (length == 1 || length > 4) return std::string(bytes);
    char32_t letter = first & (0x7f >> length);
    for (int more = length - 1; more > 0; --more) {
      if (i == bytes.size() || (bytes[i] & 0xc0) != 0x80) return std::string(bytes);
      letter = letter << 6 | (bytes[i++] & 0x3f);
    }
    if (length > 0 && letter < 0x80) return std::string(bytes);  // no letter is written so
    if (letter != kByteOrderMark) text += latin1_of(letter);
  }
  return text;
}

std::string utf8_of(std::string_view latin1) {
  std::string bytes;
  for (const unsigned char letter : latin1) {
    if (letter >= 0x80) bytes += static_cast<char>(0xc0 | letter >> 6);
    bytes += static_cast<char>(letter < 0x80 ? letter : 0x80 | (letter & 0x3f));
  }
  return bytes;
}

}  // namespace qt7
