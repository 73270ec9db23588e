#include "ctl/brand_errors.h"

#include <algorithm>

#include "ctl/line_reader.h"
#include "qt7/foundation/language/servo_db.h"

namespace qt7::ctl {
namespace {

constexpr std::size_t kCommandAt = 9, kTextAt = 36;  // in an error line
constexpr int kUnknownError = 265;

struct ErrorRow {
  std::string_view text;     // of the controller, as far as it counts
  std::string_view command;  // its beginning, as of PROBENR; empty: any
  int servo_text;
  int jump_error;
};
constexpr ErrorRow kErrors[] = {
    {"Probe Head deflected", "PROBE", 69, 192},
    {"Probe Head deflected", "RESEAT  ", 27, 265},
    {"Movement Interupted ", "", 69, 192},
    {"Machine Air Pressure", "", 20, 20},
    {"Illegal Unlock Condi", "", 112, 44},
    {"E-Stop Push-Button P", "", 21, 21},
    {"Excess Lag Error", "", 32, 32},
    {"In-Position error ti", "", 26, 264},
    {"Wrist Error", "", 95, 95},
};

std::string_view from(std::string_view line, std::size_t position) {
  return line.substr(std::min(position, line.size()));
}

// The controller's own words: the fourth field, or all of a line that has fewer.
std::string own_words(std::string_view line) {
  std::string_view text = line;
  for (int i = 0; i < 3 && !text.empty(); ++i) {
    const std::size_t comma = text.find(',');
    text = comma == std::string_view::npos ? std::string_view() : text.substr(comma + 1);
  }
  if (text.empty()) text = line;
  text = text.substr(0, text.find(','));
  return std::string(text.substr(0, text.find_first_of("\r\n")));
}

std::string servo_text(int number) {
  std::string text;
  GetServoErrorText(number, text);
  return text;
}

}  // namespace

BrandError brand_error(std::string_view line, bool no_touch) {
  if (no_touch) return {kNoTouchFound, servo_text(8)};
  if (line[0] == ESC) line = from(line, 4);
  for (const ErrorRow& row : kErrors)
    if (from(line, kTextAt).starts_with(row.text) &&
        from(line, kCommandAt).starts_with(row.command))
      return {row.jump_error, servo_text(row.servo_text)};
  const std::string words = own_words(line);
  constexpr int kNotHomed = 128;  // its text says where that is done
  const bool names_homing = words.find("homed") != std::string::npos;
  return {kUnknownError, names_homing ? servo_text(kNotHomed) : words};
}

}  // namespace qt7::ctl
