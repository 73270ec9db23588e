#include "ctl/brand_replies.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <optional>
#include <sstream>
#include <string>

namespace qt7::ctl {
namespace {

constexpr double kWristIsOff = -99.0;
constexpr int64_t kFlyBit = 0x80000;
constexpr std::size_t kSwitchWord = 5;

std::optional<double> number(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  text = text.substr(0, text.find_last_not_of(" \r\n") + 1);
  if (text.starts_with('+')) text.remove_prefix(1);
  double value = 0;
  const char* end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, value, std::chars_format::fixed);
  if (read.ec != std::errc() || read.ptr != end || !std::isfinite(value)) return std::nullopt;
  return value;
}

// X, Y, Z and W may be followed by a direction, by the wrist's angles, or by both: all or nothing.
bool is_complete(ReplyLayout layout, std::size_t fields) {
  constexpr std::size_t kAxes = 4, kWithAngles = 6, kWithDirection = 7, kWithBoth = 9;
  switch (layout) {
    case ReplyLayout::kPosition:
      return fields == kAxes || fields == kWithDirection || fields >= kWithBoth;
    case ReplyLayout::kMove:
      return fields == kAxes || fields >= kWithAngles;
    case ReplyLayout::kTouch:
      return fields == kAxes || fields >= kWithDirection;
    case ReplyLayout::kHandTouch:
      return fields >= kWithDirection;
  }
  return false;
}

}  // namespace

std::vector<double> reply_values(std::string_view line) {
  std::vector<double> values;
  const std::size_t keyword_end = line.find(' ');
  if (keyword_end == std::string_view::npos) return values;
  line = line.substr(keyword_end + 1, line.find_first_of("\r\n") - keyword_end - 1);
  while (true) {
    const std::size_t comma = line.find(',');
    const std::optional<double> value = number(line.substr(0, comma));
    if (!value) return {};
    values.push_back(*value);
    if (comma == std::string_view::npos) return values;
    line.remove_prefix(comma + 1);
  }
}

int count_constants(std::string_view text) {
  std::istringstream words{std::string(text)};
  std::string word;
  words >> word;
  int count = 0;
  for (; words >> word; ++count)
    if (!number(word)) return 0;
  return count;
}

bool read_reply(std::string_view line, ReplyLayout layout, bool has_wrist, BrandReading& out) {
  const std::vector<double> values = reply_values(line);
  const auto value = [&](std::size_t i) { return i < values.size() ? values[i] : 0; };
  if (!is_complete(layout, values.size())) return false;
  for (int i = 0; i < 3; ++i) out.reading.xyz[i] = value(i);
  out.reading.table_angle = value(3);
  for (int i = 0; i < 3; ++i) out.ijk[i] = layout == ReplyLayout::kHandTouch ? value(4 + i) : 0;

  const bool has_angles =
      layout == ReplyLayout::kMove || (layout == ReplyLayout::kPosition && has_wrist);
  const std::size_t first = layout == ReplyLayout::kMove ? 4 : 7;
  if (!has_angles || values.size() <= first) return true;  // those of the last reply still hold
  out.wrist_off = false;
  for (int i = 0; i < 2; ++i) {
    const double angle = value(first + i);
    out.wrist_off |= angle == kWristIsOff;
    out.reading.wrist[i] = angle == kWristIsOff ? 0 : angle;
  }
  return true;
}

bool resembles(std::string_view line, std::string_view keyword) {
  line = line.substr(0, line.find_first_of("\r\n"));
  if (keyword.size() <= 1) return keyword.size() == 1 && line.size() == 1;
  for (std::size_t lost = 0; lost < keyword.size(); ++lost) {
    if (!line.starts_with(keyword.substr(0, lost))) break;
    for (const std::size_t rest : {lost, lost + 1})
      if (rest <= line.size() && line.substr(rest).starts_with(keyword.substr(lost + 1)))
        return true;
  }
  return false;
}

bool runs_into_next(std::string_view line) {
  const std::size_t end = line.find('\r', line.find_first_not_of('\r'));
  return line.find_first_not_of("\r\n", end) != std::string_view::npos;
}

bool tells_fly_capability(std::string_view line) {
  for (std::size_t i = 0; i < kSwitchWord; ++i) {
    const std::size_t comma = line.find(',');
    if (comma == std::string_view::npos) return false;
    line.remove_prefix(comma + 1);
  }
  const double word = number(line.substr(0, line.find(','))).value_or(0);
  return std::abs(word) <= UINT32_MAX && (static_cast<int64_t>(word) & kFlyBit);
}

}  // namespace qt7::ctl
