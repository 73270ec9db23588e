// Reply lines of the brand controller: a keyword, then decimal numbers between commas.
#pragma once
#include <string_view>
#include <vector>

#include "ctl/positions.h"

namespace qt7::ctl {

std::vector<double> reply_values(std::string_view line);  // none when a field isn't wholly a number
int count_constants(std::string_view text);  // behind its name, between blanks; likewise

// Where the values of a reply stand. False for a damaged one, which leaves the reading as it was.
enum class ReplyLayout { kPosition, kMove, kTouch, kHandTouch };
struct BrandReading {
  Reading reading;
  double ijk[3] = {};  // of a touch by hand
  bool wrist_off = false;
};
bool read_reply(std::string_view line, ReplyLayout layout, bool has_wrist, BrandReading& out);

bool resembles(std::string_view line, std::string_view keyword);  // but for one of its characters
bool runs_into_next(std::string_view line);  // its line feed was lost, and with it the next reply

bool tells_fly_capability(std::string_view line);  // of the "CMSW" reply

}  // namespace qt7::ctl
