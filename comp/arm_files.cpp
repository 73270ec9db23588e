#include "comp/arm_files.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <span>
#include <sstream>
#include <string>

#include "comp/text_numbers.h"
#include "comp/whole_file.h"

namespace qt7::comp {
namespace {

constexpr std::size_t kBendingAt = 16, kOriginAt = 24, kReferenceAt = 32;
constexpr double kMostBendingValues = 200;

bool all_finite(std::span<const double> values) {
  return std::ranges::all_of(values, [](double value) { return std::isfinite(value); });
}

bool read_axis(const char* record, const RecordLayout& layout, ArmAxis& axis) {
  const auto value = [record](std::size_t offset) {
    double number;
    std::memcpy(&number, record + offset, sizeof number);
    return number;
  };
  axis = {value(kBendingAt), -value(kOriginAt), value(kReferenceAt), value(layout.constant),
          value(layout.step)};
  std::memcpy(axis.tables, record + layout.tables, sizeof axis.tables);
  return value(kOriginAt) != axis.reference && (axis.step == 0 || std::isnormal(axis.step)) &&
         all_finite(std::array{axis.bending, axis.start, axis.reference, axis.constant}) &&
         std::ranges::all_of(axis.tables, [](const auto& table) { return all_finite(table); });
}

}  // namespace

std::optional<std::array<ArmAxis, 3>> read_axes(const char* path, const RecordLayout& layout) {
  std::array<ArmAxis, 3> axes;
  const std::size_t size = axes.size() * layout.size;
  const auto bytes = whole_file(path);
  if (!bytes || bytes->size() < size || (layout.exact_file_size && bytes->size() != size))
    return std::nullopt;
  for (std::size_t i = 0; i < axes.size(); ++i)
    if (!read_axis(bytes->data() + i * layout.size, layout, axes[i])) return std::nullopt;
  return axes;
}

std::optional<BendingShapes> read_bending_shapes() {
  const auto text = whole_file("RovoPar.txt");
  if (!text) return kUsualShapes;
  const std::vector<double> numbers = numbers_in(*text);
  BendingShapes shapes;
  if (numbers.size() < 2 * shapes.size() || !all_finite(numbers)) return std::nullopt;
  for (std::size_t i = 0; i < shapes.size(); ++i) {
    const double count = numbers[2 * i], step = std::trunc(numbers[2 * i + 1]);
    if (count < 1 || count > kMostBendingValues || step < 1) return std::nullopt;
    shapes[i] = {static_cast<std::size_t>(count), step};
  }
  return shapes;
}

// Each line holds a value and its index, which doesn't count.
std::optional<StepTable> read_step_table(const char* path, const TableShape& shape) {
  const auto text = whole_file(path);
  if (!text || !std::isnormal(shape.step)) return std::nullopt;
  StepTable table = {{}, shape.step};
  std::istringstream lines(*text);
  for (std::string line; table.values.size() < shape.count && std::getline(lines, line);) {
    constexpr const char* kBlanksAndFileEnd = " \t\r\x1a";
    if (line.find_first_not_of(kBlanksAndFileEnd) == line.npos) continue;
    const std::vector<double> numbers = numbers_in(line);
    if (numbers.empty() || !std::isfinite(numbers[0])) return std::nullopt;
    table.values.push_back(numbers[0]);
  }
  return table.values.empty() ? std::nullopt : std::optional(table);
}

bool trace_wanted() {
  constexpr std::string_view kKey = "TRACE=";
  std::istringstream lines(whole_file("Config.wcp").value_or(""));
  std::string section;
  for (std::string line; std::getline(lines, line);) {
    std::erase_if(line, [](unsigned char c) { return std::isspace(c); });
    for (char& c : line) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
    if (line.starts_with('[')) section = line;
    if (section == "[INIT]" && line.starts_with(kKey)) return std::atoi(&line[kKey.size()]) != 0;
  }
  return false;
}

}  // namespace qt7::comp
