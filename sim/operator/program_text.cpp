#include "sim/operator/program_text.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/latin1.h"

namespace qt7 {
namespace {

// Empty when no kind of file lives in a folder of that name.
std::string folder_in_tree(const std::string& name, const std::string& part) {
  for (int kind = 0; kind < kFileKinds; ++kind) {
    std::string path;
    if (f_MakeName("X", kind, path)) continue;
    const std::size_t end = path.find('/' + name + '/', std::size("/u/qt7"));
    if (end == path.npos) continue;
    return path.starts_with("/u/qt7/part/") ? "/u/qt7/part/" + part + '/' + name + '/'
                                            : path.substr(0, path.size() - 1);
  }
  return {};
}

int bring_file(const std::filesystem::path& file, const std::string& folder) {
  std::ifstream from(file, std::ios::binary);
  if (!from || !is_regular_file(file)) return error_about(kErrRead, file.string());
  if (const int error = make_directories(folder)) return error;
  return replace_file(folder + file.filename().string(),
                      std::string(std::istreambuf_iterator<char>(from), {}));
}

}  // namespace

std::string program_name(const std::string& path, std::size_t longest) {
  std::string name = std::filesystem::path(path).stem().string().substr(0, longest);
  std::ranges::transform(name, name.begin(), [](unsigned char c) {
    return std::isalnum(c) ? static_cast<char>(std::toupper(c)) : '_';
  });
  return name;
}

int read_outside_text(const std::string& path, std::string& text) {
  std::ifstream file(path, std::ios::binary);
  if (!file) return kErrFileMissing;
  text.clear();
  char bytes[8192];
  while (file.read(bytes, sizeof bytes), file.gcount() > 0)
    text.append(bytes, static_cast<std::size_t>(file.gcount()));
  text = latin1_if_utf8(text);
  return file.bad() ? kErrRead : 0;  // a directory can be opened, but not read
}

int make_part_directories(const std::string& part) {
  for (const char* folder :
       {"program", "info", "buffer", "feature", "contour", "formraw", "plot", "stat", "cad"})
    if (const int error = make_directories("/u/qt7/part/" + part + '/' + folder)) return error;
  return 0;
}

int bring_files_along(const std::string& program_path, const std::string& part) {
  using std::filesystem::directory_iterator;
  const auto files = std::filesystem::path(program_path).replace_extension("files");
  std::error_code none_there;
  for (const auto& given : directory_iterator(files, none_there)) {
    const std::string folder = folder_in_tree(given.path().filename(), part);
    if (folder.empty() || !given.is_directory())
      return error_about(kErrBadRequest, given.path().string());
    for (const auto& file : directory_iterator(given, none_there))
      if (const int error = bring_file(file, folder)) return error;
  }
  return 0;
}

}  // namespace qt7
