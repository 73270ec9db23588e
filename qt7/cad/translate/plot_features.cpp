#include "qt7/cad/translate/plot_features.h"

#include <array>
#include <cmath>
#include <numbers>
#include <sstream>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostFeatures = 15;
constexpr double kNoEndAngle = 9999, kFullTurn = 360;
constexpr double kLargestValue = 1e9;  // so that each is an integer too, where it must be

// A feature has ten lines with this many numbers; the first begins with its name.
constexpr std::size_t kNumbersInLine[] = {3, 3, 3, 3, 3, 3, 4, 4, 3, 4};
using Numbers = std::array<std::array<double, 4>, std::size(kNumbersInLine)>;

PlotFeature feature_of(const std::string& name, const Numbers& n) {
  PlotFeature feature;
  feature.name = name;
  feature.code = static_cast<int>(n[0][0]);
  feature.colour = static_cast<int>(n[0][1]);
  feature.dashes = static_cast<int>(n[0][2]);
  feature.first = {n[1][0], n[1][1]};
  feature.second = {n[2][0], n[2][1]};
  feature.width = n[6][2];
  feature.height = n[6][3];
  feature.diameter = n[7][0];
  feature.start_deg = n[7][2];
  if (n[7][3] != kNoEndAngle) feature.end_deg = n[7][3];
  if (n[9][3] != 0)
    feature.tilted = {n[2][0], n[2][1], n[2][2], feature.diameter / 2,     n[9][0], n[9][1],
                      n[8][0], n[8][1], n[8][2], static_cast<int>(n[9][2])};
  return feature;
}

bool read_numbers(std::istream& words, std::size_t count, std::array<double, 4>& numbers) {
  std::string word;
  for (std::size_t i = 0; i < count; ++i) {
    const std::optional<double> value = words >> word ? parse_number(word) : std::nullopt;
    if (!value || std::abs(*value) > kLargestValue) return false;
    numbers[i] = *value;
  }
  return true;
}

bool is_line(const PlotFeature& feature) {
  return feature.code == op::kGeom2dLine || feature.code == op::kGeom3dLine;
}

std::optional<double> distance_from_line(const PlotFeature& line, double x, double y,
                                         double reach) {
  const double dx = line.second.x - line.first.x, dy = line.second.y - line.first.y;
  const double along = x * dx + y * dy, length_squared = dx * dx + dy * dy;
  if (length_squared == 0 || along < 0 || along > length_squared) return {};
  const double distance = std::abs(x * dy - y * dx) / std::sqrt(length_squared);
  return distance <= reach ? std::optional(distance) : std::nullopt;
}

bool covers_direction(const PlotFeature& arc, double x, double y) {
  const double start = arc.start_deg, end = arc.end_deg.value_or(start);
  double angle = x == 0 ? (y < 0 ? -90 : 90) : std::atan2(y, x) * 180 / std::numbers::pi;
  if (angle < 0) angle += kFullTurn;
  return end > start ? angle >= start && angle <= end : angle >= start || angle <= end;
}

}  // namespace

std::optional<double> PlotFeature::distance_from(plot::Point cursor, double reach) const {
  const double x = cursor.x - first.x, y = cursor.y - first.y;
  if (is_line(*this)) return distance_from_line(*this, x, y, reach);
  const double outside = std::hypot(x, y) - diameter / 2;
  if (code != op::kGeomCircle || outside > reach || !covers_direction(*this, x, y)) return {};
  return std::abs(outside);
}

std::vector<plot::Command> PlotFeature::shape() const {
  if (is_line(*this)) return {plot::Move{first.x, first.y}, plot::Line{second.x, second.y}};
  if (tilted) return {*tilted};
  const double sweep = end_deg.value_or(kFullTurn) - start_deg;
  return {plot::Ellipse{first.x, first.y, width, height, start_deg,
                        sweep < 0 ? sweep + kFullTurn : sweep, 0}};
}

int ReadFeatPlotInfo(std::string_view path, std::vector<PlotFeature>& features) {
  features.clear();
  std::string text, line, name;
  if (read_file(path, text) != kOk) return kErrOpen;
  std::istringstream lines(std::move(text));
  Numbers numbers = {};
  for (std::size_t n = 0; features.size() < kMostFeatures && std::getline(lines, line); ++n) {
    const std::size_t row = n % numbers.size();
    std::istringstream words(line);
    if (row == 0) words >> name;
    if (!read_numbers(words, kNumbersInLine[row], numbers[row])) {
      error_details().error_text = format_text("The list of features is damaged: %s, line %zu",
                                               std::string(path).c_str(), n + 1);
      return kErrWithOwnText;
    }
    if (row + 1 == numbers.size()) features.push_back(feature_of(name, numbers));
  }
  return kOk;
}

}  // namespace qt7
