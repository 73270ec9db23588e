// Text in a field of fixed size, as records keep it: always ends in NUL, never overruns.
#pragma once
#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

namespace qt7 {

// N bytes, of which at most N - 1 are text. Longer text is cut. The unused rest is zero, so records
// can be compared byte by byte.
template <std::size_t N>
class FixedText {
 public:
  FixedText() = default;
  FixedText(std::string_view text) { assign(text); }
  FixedText& operator=(std::string_view text) {
    assign(text);
    return *this;
  }

  // Reads up to the first NUL; a field from a damaged file without one ends at its last byte.
  std::string_view view() const { return {bytes_, strnlen(bytes_, N)}; }
  operator std::string_view() const { return view(); }
  std::string str() const { return std::string(view()); }
  bool empty() const { return bytes_[0] == '\0'; }
  // For calls that want a C text. Only valid where the field ends in NUL, as assignment leaves it.
  const char* c_str() const { return bytes_; }
  char* data() { return bytes_; }
  static constexpr std::size_t capacity() { return N - 1; }

  friend bool operator==(const FixedText& a, std::string_view b) { return a.view() == b; }
  friend bool operator==(const FixedText& a, const FixedText& b) { return a.view() == b.view(); }

 private:
  void assign(std::string_view text) {
    const std::size_t length = std::min(text.size(), N - 1);
    if (length > 0) std::memmove(bytes_, text.data(), length);
    std::memset(bytes_ + length, 0, N - length);
  }

  char bytes_[N] = {};
};

}  // namespace qt7
