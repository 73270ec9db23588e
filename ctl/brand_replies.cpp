#include "ctl/brand_replies.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

namespace qt7::ctl {
namespace {

constexpr double kWristIsOff = -99.0;
constexpr int64_t kFlyBit = 0x80000;
constexpr std::size_t kSwitchWord = 5;

double number(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" +"), text.size()));
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

}  // namespace

std::vector<double> reply_values(std::string_view line) {
  std::vector<double> values;
  const std::size_t keyword_end = line.find(' ');
  if (keyword_end == std::string_view::npos) return values;
  line = line.substr(keyword_end + 1, line.find_first_of("\r\n") - keyword_end - 1);
  while (true) {
    const std::size_t comma = line.find(',');
    values.push_back(number(line.substr(0, comma)));
    if (comma == std::string_view::npos) return values;
    line.remove_prefix(comma + 1);
  }
}

bool read_reply(std::string_view line, ReplyLayout layout, bool has_wrist, BrandReading& out) {
  const std::vector<double> values = reply_values(line);
  const auto value = [&](std::size_t i) { return i < values.size() ? values[i] : 0; };
  if (values.size() < 3) return false;
  for (int i = 0; i < 3; ++i) out.reading.xyz[i] = value(i);
  out.reading.table_angle = value(3);
  for (int i = 0; i < 3; ++i) out.ijk[i] = layout == ReplyLayout::kHandTouch ? value(4 + i) : 0;

  const bool has_angles =
      layout == ReplyLayout::kMove || (layout == ReplyLayout::kPosition && has_wrist);
  if (!has_angles) return true;  // those of the last reply still hold
  const std::size_t first = layout == ReplyLayout::kMove ? 4 : 7;
  out.wrist_off = false;
  for (int i = 0; i < 2; ++i) {
    const double angle = value(first + i);
    out.wrist_off |= angle == kWristIsOff;
    out.reading.wrist[i] = angle == kWristIsOff ? 0 : angle;
  }
  return true;
}

bool tells_fly_capability(std::string_view line) {
  for (std::size_t i = 0; i < kSwitchWord; ++i) {
    const std::size_t comma = line.find(',');
    if (comma == std::string_view::npos) return false;
    line.remove_prefix(comma + 1);
  }
  return static_cast<int64_t>(number(line)) & kFlyBit;
}

}  // namespace qt7::ctl
