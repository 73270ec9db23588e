#include "sim/machine/controllers/script.h"

#include <algorithm>
#include <limits>

#include "sim/machine/part/words.h"

namespace qt7::sim {

std::string Script::add(std::string_view line) {
  const std::size_t colon = line.find(':');
  std::string_view moment = trimmed(line.substr(0, colon));
  const When when = take_if(moment, "command") ? kCommand
                    : take_if(moment, "touch") ? kTouch
                    : take_if(moment, "hand")  ? kHand
                                               : kTime;
  const std::optional<double> number = when == kHand && moment.empty() ? 1 : number_of(moment);
  if (colon == std::string_view::npos || !number || trimmed(line.substr(colon + 1)).empty())
    return "not \"WHEN: EVENT\": " + std::string(line);
  rows_.push_back({when, *number, std::string(trimmed(line.substr(colon + 1)))});
  return {};
}

std::string Script::read(std::string_view text, std::string_view name) {
  return for_lines(text, name, [this](std::string_view line) { return add(line); });
}

std::vector<std::string> Script::take(When when, double number) {
  std::vector<std::string> due;
  std::erase_if(rows_, [&](const Row& row) {
    if (row.when != when || row.number > number) return false;
    due.push_back(row.event);
    return true;
  });
  return due;
}

double Script::next_time() const {
  double next = std::numeric_limits<double>::infinity();
  for (const Row& row : rows_)
    if (row.when == kTime) next = std::min(next, row.number);
  return next;
}

}  // namespace qt7::sim
