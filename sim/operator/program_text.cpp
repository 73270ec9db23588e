#include "sim/operator/program_text.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/latin1.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {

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

}  // namespace qt7
