#include "qt7/foundation/files/dirs.h"

#include <algorithm>
#include <iterator>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

constexpr std::string_view kDefaultRoot = "/u/qt7/def_data";
constexpr std::string_view kUserRoot = "/u/qt7/usr_data";
constexpr int kCannotOpen = -1;

struct FileClassRow {
  std::string_view extension;
  std::string_view folder;  // below the user's and the shipped root
  bool by_language;
};
constexpr FileClassRow kClasses[] = {
    {".MAC", "macro", true}, {".PAG", "macro", true}, {".ICN", "icon", false},
    {".HLP", "help", true},  {".IDX", "help", true},  {"", "", false},
    {"", "", false},         {"", "", false},
};
constexpr int kClassesWithExtension = 5;

std::string language = "english";

std::string_view extension_of(std::string_view name) {
  return name.substr(std::min(name.find('.'), name.size()));
}

std::string path_below(std::string_view root, const FileClassRow& row, std::string_view name) {
  std::string path = std::string(root) + "/" + std::string(row.folder) + "/";
  if (row.by_language) path += language + "/";
  return path += name;
}

int from_open(int result) {
  return result == kErrFileMissing || result == kErrCreate ? kCannotOpen : result;
}

}  // namespace

int dirLang(std::string_view language_directory) {
  language = language_directory;
  return kOk;
}

std::string_view dirExt(int file_class) {
  return file_class >= 0 && file_class < static_cast<int>(std::size(kClasses))
             ? kClasses[file_class].extension
             : std::string_view();
}

bool dirIsExt(std::string_view name, int file_class) {
  const std::string extension(dirExt(file_class));
  mp(1, "dirIsExt: %s %d, ext=%s\n", std::string(name).c_str(), file_class, extension.c_str());
  return extension_of(name) == extension;
}

int dirEXT(std::string_view name) {
  const std::string_view extension = extension_of(name);
  if (extension.empty()) return kPlainClass;
  for (int i = 0; i < kClassesWithExtension; ++i)
    if (kClasses[i].extension == extension) return i;
  return kErrFileExtension;
}

int dirPath(std::string& path, std::string_view given_name, int file_class) {
  std::string name(given_name);
  int result = kOk;
  if (file_class >= 0 && file_class < kClassesWithExtension) {
    const FileClassRow& row = kClasses[file_class];
    if (row.folder == "macro" && name.find('/') != std::string::npos) return kErrFileMissing;
    if (extension_of(name).empty()) name += row.extension;
    if (extension_of(name) != row.extension) return kErrFileExtension;
    path = path_below(kUserRoot, row, name);
    if (!file_exists(path)) path = path_below(kDefaultRoot, row, name);
    if (!file_exists(path)) result = kErrFileMissing;
  } else if (file_class == kPlainClass) {
    path = name;
  } else if (file_class == kScratchClass) {
    path = "/u/tmp/" + name;
  } else if (file_class == kProgramTextClass) {
    path = "/u/qt7/part/" + name + "/program/llf";
  } else {
    return kErrBadRequest;
  }
  mp(2, "dirPath: [%d] %s --> %s\n", file_class, name.c_str(), path.c_str());
  return result;
}

int filecopy(std::string_view target, std::string_view source) {
  return from_open(copy_file(target, source));
}

int filecat(std::string_view target, std::string_view source) {
  std::string added, text;
  if (const int result = read_file(source, added)) return from_open(result);
  const int old = read_file(target, text);
  if (old != kOk && old != kErrFileMissing) return old;
  return from_open(replace_file(target, text + added));
}

int fileread(std::string_view path, std::string& text, int size) {
  const int result = read_file(path, text);
  text.resize(std::min<std::size_t>(text.size(), std::max(size - 1, 0)));
  return result == kOk ? kOk : kCannotOpen;
}

int filewrite(std::string_view path, std::string_view text) {
  return from_open(replace_file(path, text));
}

}  // namespace qt7
