#include "qt7/interpreter/text/model_files.h"

#include <cmath>
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/text/line_parser.h"

namespace qt7 {

std::vector<std::string> point_files_of_model(const std::string& path) {
  constexpr int kFileSlot = 4;
  const std::string folder = path.substr(0, path.rfind('/') + 1);
  std::vector<std::string> files;
  std::string text;
  if (read_file(path, text) != kOk) return files;
  for (const std::string_view line : split_lines(text)) {
    // A model has many other lines, and a drawing nothing else.
    if (line.find('/') == line.npos || option_of_line(line) != op::kCadPolyline) continue;
    Co polyline;
    if (check_line(line, polyline) != kOk || polyline.comm_opt_num != op::kCadPolyline) continue;
    const std::string name = polyline.ar[kFileSlot].arg.str();
    if (!name.empty()) files.push_back(name.starts_with('/') ? name : folder + name);
  }
  return files;
}

std::optional<std::array<double, 3>> point_of_line(const std::string& line) {
  std::array<double, 3> point = {};
  auto& [x, y, z] = point;
  if (std::sscanf(line.c_str(), "%lf %lf %lf", &x, &y, &z) != 3) return {};
  return std::isfinite(std::hypot(x, y, z)) ? std::optional(point) : std::nullopt;
}

int check_point_file(const std::string& path) {
  std::string text;
  if (read_file(path, text) != kOk) return error_about(kErrOpen, path);
  text.erase(text.find_last_not_of(" \t\r\n\x1a") + 1);
  int number = 0;
  for (const std::string_view line : split_lines(text))
    if (++number; !point_of_line(std::string(line)))
      return error_about(kErrInputNoNumber, path + ", line " + std::to_string(number));
  return kOk;
}

int refuse_point_file(const std::string& path) {
  error_details().error_text =
      "Choose another name: a curve of the model has its points in " + path;
  return kErrWithOwnText;
}

}  // namespace qt7
