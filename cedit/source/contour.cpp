#include "cedit/source/contour.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/store/program/program_number.h"

namespace qt7::cedit {
namespace {

constexpr int kShownDecimals = 4, kWrittenDecimals = 6, kArgumentRoom = 25;
constexpr int kClosedSlot = 2;

bool is_direction(int index) { return index >= 3; }

// Where an argument stands in a command's line, without the blanks around it.
struct Span {
  std::size_t begin, length;
};

std::size_t line_end(std::string_view line) {
  return std::min(line.find_first_of("\r\n"), line.size());
}

std::optional<Span> find_argument(std::string_view line, int slot) {
  line = line.substr(0, line_end(line));
  std::size_t separator = line.find(';');
  for (; slot > 0 && separator != line.npos; --slot) separator = line.find(',', separator + 1);
  if (separator == line.npos) return {};
  const std::size_t end = std::min(line.find(',', separator + 1), line.size());
  const std::size_t begin = std::min(line.find_first_not_of(" \t", separator + 1), end);
  return Span{begin, StripTrailing(line.substr(begin, end - begin)).size()};
}

std::string argument(const std::string& line, int slot) {
  const std::optional<Span> span = find_argument(line, slot);
  return span ? line.substr(span->begin, span->length) : "";
}

void set_argument(std::string& line, int slot, const std::string& text) {
  std::optional<Span> span;
  while (!(span = find_argument(line, slot))) line.insert(line_end(line), ", ");
  line.replace(span->begin, span->length, text);
}

}  // namespace

ScanFault Contour::BuildFile(std::string_view path) {
  Contour read;
  const ScanFault fault = read_scan_program(path, [&](const ScanCommand& command) {
    read.take(command);
    return kOk;
  });
  if (fault) return fault;
  read.list_points();
  *this = std::move(read);
  return {};
}

void Contour::take(const ScanCommand& command) {
  Command& kept = commands_.emplace_back(Command{command.code(), std::string(command.text)});
  const auto number = [&](int slot) { return command.number(slot).value_or(0); };
  if (const std::optional<int> first = first_point_slot(kept.code)) {
    for (int i = 0; i < kPointValues; ++i)
      kept.values[i] = (is_direction(i) ? -1 : 1) * number(*first + i);
  } else if (kept.code == op::kScanSetup) {
    header_.units = command.choice(0);
    header_.type = command.choice(1);
    header_.closed = command.choice(kClosedSlot) == 1;
  } else if (kept.code == op::kScanReference) {
    header_.name = command.word(0);
    if (command.choice(1) == kGridReference) {
      header_.rows = whole_number(number(2));
      header_.columns = whole_number(number(3));
    } else {
      for (int i = 0; i < kPointValues; ++i) header_.reference[i] = number(2 + i);
    }
  } else if (kept.code == op::kScanDiameter) {
    header_.probe_radius = number(0) / 2;
  }
}

void Contour::list_points() {
  points_.clear();
  bool marked = false;
  for (std::size_t i = 0; i < commands_.size(); ++i) {
    marked |= commands_[i].code == op::kScanInterrupt;
    if (first_point_slot(commands_[i].code))
      points_.push_back({commands_[i].values, std::exchange(marked, false), i});
  }
}

std::string Contour::WriteContour() const {
  std::string text;
  for (const Command& command : commands_) text += command.text;
  return text;
}

std::string Contour::shown_value(int point, int index, Representation as) const {
  const Command& command = commands_[points_[point].command];
  const std::string written = written_value(point, index);
  if (!written.empty() && !parse_number(written))
    return is_direction(index) ? "-(" + written + ")" : written;

  double value = command.values[index];
  const double x = command.values[0], y = command.values[1];
  if (as.polar && index == 0) value = std::hypot(x, y);
  if (as.polar && index == 1) {
    value = x == 0 && y == 0 ? 0 : std::atan2(y + 0.0, x);
    if (!as.radians) value = (value < 0 ? value + 2 * std::numbers::pi : value) / CCDEGTORAD;
  }
  return fixed_text(value, 0, kShownDecimals);
}

bool Contour::DeletePoints(int first, int count) {
  if (first < 0 || count < 1 || count > total_points() - first) return false;
  const auto begin = commands_.begin() + points_[first].command;
  const auto end = commands_.begin() + points_[first + count - 1].command + 1;
  const auto is_point = [](const Command& one) { return first_point_slot(one.code).has_value(); };
  commands_.erase(std::remove_if(begin, end, is_point), end);
  list_points();
  return true;
}

bool Contour::add(std::size_t place, int32_t code, std::string text,
                  const std::array<double, kPointValues>& values) {
  if (extra_ < 1) return false;
  --extra_;
  text += commands_.front().text.ends_with("\r\n") ? "\r\n" : "\n";
  commands_.insert(commands_.begin() + place, Command{code, std::move(text), values});
  list_points();
  return true;
}

std::string Contour::written_value(int point, int index) const {
  const Command& command = commands_[points_[point].command];
  return argument(command.text, *first_point_slot(command.code) + index);
}

bool Contour::has_expression(int point) const {
  for (int i = 0; i < kPointValues; ++i)
    if (const std::string text = written_value(point, i); !text.empty() && !parse_number(text))
      return true;
  return false;
}

bool Contour::AddPoint(int after) {
  if (points_.empty() || after >= total_points()) return false;
  const int first = std::max(after, 0);
  const bool goes_on = after >= 0 && after + 1 < total_points() && !points_[after + 1].interrupted;
  const Point before = points_[first], behind = points_[first + goes_on];
  const bool has_middle = goes_on && !has_expression(first) && !has_expression(first + 1);

  std::string text = " MEASURE/; " + written_value(first, 0), separators;
  for (int i = 1; i < kPointValues; ++i) {
    separators += ", ";
    if (const std::string value = written_value(first, i); !value.empty())
      text += std::exchange(separators, "") + value;
  }
  if (!add(before.command + (after >= 0), op::kMeasure, text, before.values)) return false;
  if (!has_middle) return true;

  std::array<double, kPointValues> middle;
  for (int i = 0; i < kPointValues; ++i) middle[i] = (before.values[i] + behind.values[i]) / 2;
  const double length = std::hypot(middle[3], middle[4], middle[5]);
  for (int i = 0; i < (length > 0 ? kPointValues : 3); ++i)
    set_value(after + 1, i, is_direction(i) ? middle[i] / length : middle[i]);
  return true;
}

bool Contour::ModifyInterrupt(int point, bool on) {
  if (on == points_[point].interrupted) return true;
  if (on) return add(points_[point].command, op::kScanInterrupt, " SCAN/INTERRUPT;");
  const auto begin = commands_.begin() + (point > 0 ? points_[point - 1].command : 0);
  const auto end = commands_.begin() + points_[point].command;
  const auto is_mark = [](const Command& one) { return one.code == op::kScanInterrupt; };
  commands_.erase(std::remove_if(begin, end, is_mark), end);
  list_points();
  return true;
}

bool Contour::ModifySetupProfile(bool closed) {
  const auto setup = std::ranges::find(commands_.rbegin(), commands_.rend(),
                                       int32_t{op::kScanSetup}, &Command::code);
  if (setup == commands_.rend()) return false;
  set_argument(setup->text, kClosedSlot, closed ? "CLOSED" : "OPEN");
  header_.closed = closed;
  return true;
}

bool Contour::can_hold(double value) {
  std::string text;
  return StripTrail0s(text, kWrittenDecimals, -std::abs(value), kArgumentRoom) == kOk;
}

void Contour::set_value(int point, int index, double value) {
  Command& command = commands_[points_[point].command];
  const double sign = is_direction(index) ? -1 : 1;
  const int first = *first_point_slot(command.code);
  std::string text;
  StripTrail0s(text, kWrittenDecimals, sign * value + 0.0, kArgumentRoom);
  set_argument(command.text, first + index, text);
  points_[point].values[index] = command.values[index] = sign * leading_number(text);
  // A position or a direction is given whole, as the table has shown it.
  for (int i = 0; i < (is_direction(index) ? kPointValues : 3); ++i)
    if (argument(command.text, first + i).empty()) set_argument(command.text, first + i, "0");
}

}  // namespace qt7::cedit
