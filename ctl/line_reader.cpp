#include "ctl/line_reader.h"

namespace qt7::ctl {
namespace {

constexpr std::size_t kLongestLine = 200;
constexpr char kAck = 6;

}  // namespace

bool LineReader::take(uint8_t byte) {
  if (complete_) line_.clear();
  complete_ = false;

  char character = static_cast<char>(byte);
  if (!brand_ || character != ESC) character &= 0x7f;
  if (character == 0 || character == kAck || character == kXon || character == kXoff) return false;
  line_ += character;

  if (ends_here()) {
    complete_ = !too_long_;
    too_long_ = false;
    if (!complete_) line_.clear();
  } else if (line_.size() == kLongestLine) {
    too_long_ = true;
    line_.clear();
  }
  return complete_;
}

bool LineReader::take_silence() {
  const std::size_t end = line_.rfind('\r');
  if (complete_ || end == std::string::npos || line_.size() - end > 2) return false;
  line_.resize(end + 1);
  return take('\n');
}

// Buttons are reported in four characters without a line end; only errors have a text behind them.
bool LineReader::ends_here() const {
  if (line_.back() == '\n') return true;
  return brand_ && !too_long_ && line_.size() == 4 && line_[0] == ESC && line_[1] == 'P' &&
         line_[3] != 'U';
}

}  // namespace qt7::ctl
