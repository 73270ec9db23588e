#include "sim/machine/script.h"

#include <algorithm>
#include <limits>
#include <sstream>

namespace qt7::sim {

std::string Script::add(std::string_view line) {
  const std::size_t colon = line.find(':');
  std::istringstream words{std::string(line.substr(0, colon))};
  Row row{When::kTime, 0, ""};
  std::string first;
  words >> first;
  if (first == "touch" || first == "command")
    row.when = first == "touch" ? When::kTouch : When::kCommand;
  else
    words = std::istringstream(first);
  if (colon == std::string_view::npos || !(words >> row.number))
    return "not \"WHEN: EVENT\": " + std::string(line);
  const std::size_t event = line.find_first_not_of(' ', colon + 1);
  if (event == std::string_view::npos) return "no event: " + std::string(line);
  row.event = line.substr(event, line.find_last_not_of(" \t\r") + 1 - event);
  rows_.push_back(row);
  return {};
}

std::string Script::read(std::string_view text) {
  std::istringstream lines{std::string(text)};
  for (std::string line; std::getline(lines, line);) {
    line.erase(std::min(line.find('#'), line.size()));
    if (line.find_first_not_of(" \t\r") == std::string::npos) continue;
    if (const std::string wrong = add(line); !wrong.empty()) return wrong;
  }
  return {};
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

std::vector<std::string> Script::take_before(int command, int touch) {
  std::vector<std::string> due = take(When::kCommand, command);
  for (std::string& event : take(When::kTouch, touch)) due.push_back(std::move(event));
  return due;
}

std::vector<std::string> Script::take_at(double seconds) { return take(When::kTime, seconds); }

double Script::next_time() const {
  double next = std::numeric_limits<double>::infinity();
  for (const Row& row : rows_)
    if (row.when == When::kTime) next = std::min(next, row.number);
  return next;
}

}  // namespace qt7::sim
