// Lines of the controller with the maker's own protocol: a letter and a hexadecimal number, then
// letters with hexadecimal values.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace qt7::ctl {

struct ReplyHead {
  bool is_error_report = false;
  int slot = -1;  // ring slot of the command that is answered
  int tag = 0;    // its kind
};
std::optional<ReplyHead> read_head(std::string_view line);  // none: not a line of this protocol

// Noise has struck it: a character that no reply has, or a position of too many digits.
bool is_damaged(std::string_view line);

struct AxisCounts {
  std::array<int32_t, 4> position = {};  // X, Y, Z, W
  std::array<int16_t, 3> direction = {};
  std::array<int32_t, 2> wrist = {};  // tenths of a degree
};
void read_counts(std::string_view line, AxisCounts& counts);  // a missing letter changes nothing

// The bytes behind the first of the letters, the last two digits first. True when one isn't 0.
using StatusBytes = std::array<uint8_t, 10>;
bool read_status_bytes(std::string_view line, std::string_view letters, StatusBytes& bytes);

// Commands that the link process makes itself, without their line end.
struct MoveValues {
  int32_t G = 0;
  std::array<int32_t, 4> target = {};
  int32_t Q = 0, V = 0, R = 0, P = 0;
};
std::string own_command(int tag, char letter, int32_t value, char letter2 = 0, int32_t value2 = 0);
std::string own_move(int tag, const MoveValues& values, bool with_table);
// A move of the measuring program, with those axes too that it had left out.
std::string with_every_axis(std::string_view move, const std::array<int32_t, 4>& target,
                            bool with_table);

}  // namespace qt7::ctl
