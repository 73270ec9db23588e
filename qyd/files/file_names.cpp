#include "qyd/files/file_names.h"

#include <algorithm>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/text.h"

namespace qt7::qyd {

std::string folder_of(std::string_view path) {
  return std::string(path.substr(0, path.rfind('/') + 1));
}

std::string name_of(std::string_view path) {
  if (path.ends_with('/')) path.remove_suffix(1);
  return std::string(path.substr(path.rfind('/') + 1));
}

std::string whole_path(const std::string& folder, const std::string& typed) {
  return normalised_path(typed.starts_with('/') ? typed : folder + typed);
}

bool is_in_tree(std::string_view whole) { return whole.starts_with(kTree); }

std::string shown(std::string_view path) {
  std::string text(is_in_tree(path) ? path.substr(kTree.size()) : path);
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' '; }, '?');
  return text;
}

Paths shown(Paths paths) {
  for (std::string& path : paths) path = shown(path);
  return paths;
}

bool has_suffix(std::string_view name, std::string_view letters) {
  return name.size() >= 2 && name[name.size() - 2] == '.' &&
         letters.find(name.back()) != letters.npos;
}

bool matches(std::string_view pattern, std::string_view name) {
  const std::size_t first = pattern.find('*');
  if (first == pattern.npos) return pattern == name;
  const std::size_t second = pattern.find('*', first + 1);
  if (!name.starts_with(pattern.substr(0, first))) return false;
  if (second == pattern.npos) return name.ends_with(pattern.substr(first + 1));
  return contains(name, pattern.substr(first + 1, second - first - 1)) &&
         name.ends_with(pattern.substr(second + 1));
}

std::string ConvertToUpper(std::string_view path) {
  constexpr int kSlashesOfPartFolder = 5;
  const auto has = [path](const char* part) { return contains(path, part); };
  const bool holds_data = has("usr_data/") || has("def_data/") || has("run_data/") ||
                          (has("part/") && std::ranges::count(path, '/') > kSlashesOfPartFolder);
  const bool keeps_case = !holds_data || has("/program/") || has("/info/") || has("/*/");
  return keeps_case ? name_of(path) : upper(name_of(path));
}

}  // namespace qt7::qyd
