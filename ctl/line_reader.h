// Cuts what the machine controller sends into lines.
#pragma once
#include <cstdint>
#include <string>

namespace qt7::ctl {

inline constexpr char ESC = '\x8f';  // begins what the brand controller reports unasked
inline constexpr char kXon = 17, kXoff = 19;

class LineReader {
 public:
  explicit LineReader(bool brand) : brand_(brand) {}

  // True when the byte completes a line, which stays in line() until the next call.
  bool take(uint8_t byte);
  // Nothing has come for a while. True when a line only lacked its line feed, and is complete now.
  bool take_silence();
  const std::string& line() const { return line_; }  // with its line end

 private:
  bool ends_here() const;

  bool brand_;
  bool complete_ = false;
  bool too_long_ = false;
  std::string line_;
};

}  // namespace qt7::ctl
