// Paths as the file utilities show, compare and complete them. Nothing here looks at the disk.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7::qyd {

using Paths = std::vector<std::string>;

inline const std::string kTree = "/u/qt7/", kPartsFolder = "/u/qt7/part/";

inline bool contains(std::string_view text, std::string_view part) {
  return text.find(part) != text.npos;
}
inline bool has_star(std::string_view path) { return contains(path, "*"); }

std::string folder_of(std::string_view path);  // ends in "/"
std::string name_of(std::string_view path);    // a "/" at the end is passed over
// A typed text as a whole path: without ".", ".." and a "/" at its end.
std::string whole_path(const std::string& folder, const std::string& typed);
bool is_in_tree(std::string_view whole);

// On one line, and without "/u/qt7/"; a path that lies elsewhere is shown whole.
std::string shown(std::string_view path);
Paths shown(Paths paths);

// Whether it ends in a dot and one of the letters, as the files of a stored program do.
bool has_suffix(std::string_view name, std::string_view letters);
inline constexpr std::string_view kFourFiles = "ELRT", kCompiledFiles = "BELRT";

// Two stars count; a third is a letter like any other.
bool matches(std::string_view pattern, std::string_view name);

// The last name, in upper case where the path lies in a data directory.
std::string ConvertToUpper(std::string_view path);

}  // namespace qt7::qyd
