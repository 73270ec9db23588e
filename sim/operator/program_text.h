// A program text that lies outside the system's tree, and the part that it becomes there.
#pragma once
#include <string>

namespace qt7 {

// "hole pattern.txt" becomes HOLE_PATTERN.
std::string program_name(const std::string& path, std::size_t longest = 12);

// As any other program would read it. kErrFileMissing, or kErrRead for what is no text file.
[[nodiscard]] int read_outside_text(const std::string& path, std::string& text);

[[nodiscard]] int make_part_directories(const std::string& part);

// The other files that a program needs lie beside it as PROGRAM.files/FOLDER/NAME. Each goes into
// the tree's folder of that name: the part's own ("contour", "cad") or one that all parts share
// ("321nom", "tip"). kErrBadRequest when the tree has no such folder.
[[nodiscard]] int bring_files_along(const std::string& program_path, const std::string& part);

}  // namespace qt7
