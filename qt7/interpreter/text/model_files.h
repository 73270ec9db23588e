// The files that belong to a CAD model beside its text.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

namespace qt7 {

// The paths of the point files that its polylines name, whether they exist or not. Empty for a file
// that is no model.
std::vector<std::string> point_files_of_model(const std::string& path);

std::optional<std::array<double, 3>> point_of_line(const std::string& line);
// Whether all lines of a point file are points, but for empty ones at its end. kErrOpen and
// kErrInputNoNumber are about the file, and the line in it.
[[nodiscard]] int check_point_file(const std::string& path);

// For what would be written over the points of the model that it is made from: kErrWithOwnText.
[[nodiscard]] int refuse_point_file(const std::string& path);

}  // namespace qt7
