#include "qyd/files/file_lists.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view kRecordFolders[] = {"stat/", "buffer/", "feature/", "formraw/"};

Kind kind_of(mode_t mode) {
  return S_ISDIR(mode)   ? Kind::kFolder
         : S_ISREG(mode) ? Kind::kFile
         : S_ISLNK(mode) ? Kind::kLink
                         : Kind::kOther;
}

// By name, and sorted. None when the folder can't be read.
std::optional<std::vector<Entry>> content_of(const std::string& folder) {
  DIR* stream = opendir(real_path(folder).c_str());
  if (!stream) return {};
  std::vector<Entry> content;
  while (const dirent* entry = readdir(stream)) {
    const std::string name = entry->d_name;
    if (name == "." || name == "..") continue;
    struct stat status = {};
    status.st_mode = DTTOIF(entry->d_type);
    if (entry->d_type == DT_UNKNOWN)
      fstatat(dirfd(stream), entry->d_name, &status, AT_SYMLINK_NOFOLLOW);
    content.push_back({name, kind_of(status.st_mode)});
  }
  closedir(stream);
  std::ranges::sort(content, {}, &Entry::path);
  return content;
}

void walk_on(Entry entry, std::vector<Entry>& found) {
  const auto content = entry.kind == Kind::kFolder ? content_of(entry.path) : std::vector<Entry>();
  found.push_back({entry.path, content ? entry.kind : Kind::kOther});
  if (content)
    for (const Entry& below : *content) walk_on({entry.path + "/" + below.path, below.kind}, found);
}

// Whether the path's first names match the folder patterns, each of which ends in "/".
bool lies_below(std::string_view folders, std::string_view path) {
  if (folders.empty()) return true;
  const std::size_t pattern_end = folders.find('/'), name_end = path.find('/');
  return name_end != path.npos &&
         matches(folders.substr(0, pattern_end), path.substr(0, name_end)) &&
         lies_below(folders.substr(pattern_end + 1), path.substr(name_end + 1));
}

}  // namespace

Kind StatFile(const std::string& path) {
  struct stat status;
  return stat(real_path(path).c_str(), &status) ? Kind::kMissing : kind_of(status.st_mode);
}

std::string behind_links(const std::string& path) {
  constexpr int kMostLinks = 40;  // as many as the system follows
  fs::path end = path;
  std::error_code no_link;
  for (int n = 0; n < kMostLinks; ++n) {
    const fs::path real = real_path(end.string()), next = fs::read_symlink(real, no_link);
    if (no_link) break;
    end = real.parent_path() / next;
  }
  return end.string();
}

std::optional<Identity> identity_of(const std::string& path) {
  struct stat status;
  if (stat(real_path(path).c_str(), &status)) return {};
  return Identity(status.st_dev, status.st_ino);
}

Paths MakeNewFileList(const std::string& menu_file) {
  Paths rows;
  if (!state().Selection.empty()) rows.push_back(state().Selection + "/");
  rows.push_back("part/");
  std::string text;
  if (menu_file.empty() || (read_file(kTree + "usr_data/misc/" + menu_file, text) &&
                            read_file(kTree + "def_data/misc/" + menu_file, text)))
    return rows;
  for (std::string_view line : split_lines(text))
    if (line = line.substr(0, line.find('\r')); !line.empty())
      rows.push_back(std::string(line) + "/");
  return rows;
}

Paths MakeSubdirList(const std::string& folder) {
  Paths rows;
  for (const auto& [name, kind] : content_of(folder).value_or(std::vector<Entry>())) {
    const bool is_folder = (kind == Kind::kLink ? StatFile(folder + name) : kind) == Kind::kFolder;
    const std::string row = is_folder ? name + "/" : name;
    if (!row.starts_with('.') && !has_suffix(row, kFourFiles)) rows.push_back(row);
  }
  return rows;
}

Paths MakeEditSubdirList(const std::string& folder) {
  Paths rows = MakeSubdirList(folder);
  std::erase_if(rows, [&folder](const std::string& row) {
    return has_suffix(row, kCompiledFiles) ||
           (folder != kPartsFolder && std::ranges::count(kRecordFolders, row));
  });
  return rows;
}

std::vector<Entry> walk(const std::string& start) {
  std::vector<Entry> found;
  const std::string path = normalised_path(start);
  if (const Kind kind = StatFile(path); kind != Kind::kMissing) walk_on({path, kind}, found);
  return found;
}

Paths files_below(const std::string& folder) {
  Paths files;
  for (Entry& entry : walk(folder))
    if (entry.kind == Kind::kFile) files.push_back(std::move(entry.path));
  return files;
}

Paths matching_files(const std::string& pattern) {
  const std::string start = folder_of(pattern.substr(0, pattern.find('*')));
  if (StatFile(start) != Kind::kFolder) return {};
  const std::string folders = folder_of(pattern).substr(start.size()), name = name_of(pattern);
  Paths files = files_below(start);
  std::erase_if(files, [&](std::string_view path) {
    return !matches(name, name_of(path)) || !lies_below(folders, path.substr(start.size()));
  });
  return files;
}

Paths Wanted::files() const {
  if (!is_one_file) return matching_files(search.empty() ? path : search);
  return StatFile(path) == Kind::kFile ? Paths{path} : Paths{};
}

}  // namespace qt7::qyd
