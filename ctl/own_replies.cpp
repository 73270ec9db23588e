#include "ctl/own_replies.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "qt7/foundation/text/format_text.h"

namespace qt7::ctl {
namespace {

constexpr int kOwnCommands = 0x4B00;

std::string_view hex_run(std::string_view text) {
  return text.substr(0, text.find_first_not_of("0123456789ABCDEF"));
}

uint32_t hex_value(std::string_view text, std::size_t most_digits) {
  const std::string_view digits = hex_run(text.substr(0, most_digits));
  uint32_t value = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
  return value;
}

}  // namespace

std::optional<ReplyHead> read_head(std::string_view line) {
  if (line.empty() || (line[0] != 'N' && line[0] != 'n')) return std::nullopt;
  const int32_t number = static_cast<int32_t>(hex_value(line.substr(1), 8));
  return ReplyHead{line[0] == 'n', number / 256, number % 256};
}

bool is_damaged(std::string_view line) {
  line = line.substr(0, line.find_last_not_of("\r\n") + 1);
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (!std::isalnum(static_cast<unsigned char>(line[i])) && line[i] != ' ') return true;
    const bool begins_value = std::string_view("XYZWIJKuv").find(line[i]) != std::string_view::npos;
    if (begins_value && hex_run(line.substr(i + 1)).size() > 8) return true;
  }
  return false;
}

void read_counts(std::string_view line, AxisCounts& counts) {
  line = line.substr(0, line.find('\n'));
  for (std::size_t i = 1; i < line.size(); ++i) {
    const std::string_view value = line.substr(i + 1);
    const auto at = [&](std::string_view letters) { return letters.find(line[i]); };
    if (const auto axis = at("XYZW"); axis != std::string_view::npos)
      counts.position[axis] = static_cast<int32_t>(hex_value(value, 8));
    else if (const auto direction = at("IJK"); direction != std::string_view::npos)
      counts.direction[direction] = static_cast<int16_t>(hex_value(value, 4));
    else if (const auto angle = at("uv"); angle != std::string_view::npos)
      counts.wrist[angle] = static_cast<int32_t>(hex_value(value, 8));
  }
}

bool read_status_bytes(std::string_view line, std::string_view letters, StatusBytes& bytes) {
  bytes = {};
  const std::size_t letter = line.find_first_of(letters, 1);
  if (letter == std::string_view::npos) return false;
  std::string_view digits = hex_run(line.substr(letter + 1));
  for (uint8_t& byte : bytes) {
    const std::size_t count = std::min<std::size_t>(digits.size(), 2);
    byte = static_cast<uint8_t>(hex_value(digits.substr(digits.size() - count), 2));
    digits.remove_suffix(count);
  }
  return std::any_of(bytes.begin(), bytes.end(), [](uint8_t byte) { return byte != 0; });
}

std::string own_command(int tag, char letter, int32_t value, char letter2, int32_t value2) {
  std::string text = format_text("N%X%c%X", kOwnCommands + tag, letter, value);
  if (letter2) text += format_text("%c%X", letter2, value2);
  return text;
}

std::string own_move(int tag, const MoveValues& v, bool with_table) {
  std::string text = format_text("N%XG%XX%XY%XZ%X", kOwnCommands + tag, v.G, v.target[0],
                                 v.target[1], v.target[2]);
  if (with_table) text += format_text("W%X", v.target[3]);
  return text + format_text("Q%XV%XR%XP%X", v.Q, v.V, v.R, v.P);
}

std::string with_every_axis(std::string_view move, const std::array<int32_t, 4>& target,
                            bool with_table) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  const std::size_t axes =
      std::min(move.find_first_not_of(kDigits, move.find('G') + 1), move.size());
  const std::size_t rest =
      std::min(move.find_first_not_of("XYZW0123456789ABCDEF", axes), move.size());
  std::string text(move.substr(0, axes));
  for (int i = 0; i < (with_table ? 4 : 3); ++i)
    text += "XYZW"[i] + (target[i] ? format_text("%X", target[i]) : "");
  return text.append(move.substr(rest));
}

}  // namespace qt7::ctl
