#include "cedit/source/contour_files.h"

#include <filesystem>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/text.h"

namespace qt7::cedit {

namespace fs = std::filesystem;

std::string path_on_disk(std::string_view name) {
  std::error_code ignored;
  return fs::absolute(real_path(name), ignored).lexically_normal();
}

std::string directory_of(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

std::string shown_path(const std::string& path) {
  constexpr std::string_view kTree = "/u/qt7/";
  const std::string tree = path_on_disk(kTree);
  return path.starts_with(tree) ? std::string(kTree) + path.substr(tree.size()) : path;
}

bool is_in_contour_directory(const std::string& path) {
  const fs::path directory = fs::path(path).parent_path();
  const std::string part = directory.parent_path().filename();
  std::error_code missing;
  return fs::equivalent(directory, real_path("/u/qt7/part/" + part + "/contour"), missing);
}

std::string scan_file_name(std::string_view typed) {
  const bool has_ending = typed.find('.') != typed.npos;
  const std::string name = upper(typed) + (has_ending ? "" : ".NOM");
  std::string path;
  const bool fits = name.find('/') == name.npos && !name.starts_with('.') &&
                    name.size() <= kLongestScanName + 1 && f_MakeName(name, kScanFile, path) == kOk;
  return fits ? name : "";
}

}  // namespace qt7::cedit
