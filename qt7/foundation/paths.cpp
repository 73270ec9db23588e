#include "qt7/foundation/paths.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "qt7/foundation/error_codes.h"

namespace qt7 {
namespace {

bool is_under(std::string_view path, std::string_view folder) {
  return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

// Names whose files the system makes itself, such as "/usr/bin/MSGSRV".
bool is_key_file(std::string_view path) {
  constexpr std::string_view folder = "/usr/bin/";
  if (!path.starts_with(folder) || path.size() == folder.size()) return false;
  return path[folder.size()] >= 'A' && path[folder.size()] <= 'Z' &&
         path.find('/', folder.size()) == path.npos;
}

bool exists(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0;
}

}  // namespace

std::string real_path(std::string_view system_path) {
  std::string path(system_path);
  const char* value = std::getenv("QT7_ROOT");
  std::string_view root = value ? value : "";
  while (root.ends_with('/')) root.remove_suffix(1);
  if (root.empty() || !path.starts_with('/') || is_under(path, root)) return path;
  const std::string moved = std::string(root) + path;
  if (is_under(path, "/u") || is_under(path, "/temp") || is_key_file(path)) return moved;
  if ((is_under(path, "/dev") || is_under(path, "/usr/bin")) && exists(moved)) return moved;
  return path;
}

bool file_exists(std::string_view path) { return exists(real_path(path)); }

int64_t file_size(std::string_view path) {
  struct stat status;
  return stat(real_path(path).c_str(), &status) == 0 ? status.st_size : -1;
}

int remove_file(std::string_view path) {
  std::error_code error;
  std::filesystem::remove(real_path(path), error);
  return error ? kErrRemove : kOk;
}

int make_directories(std::string_view path) {
  std::error_code failure, ignored;
  const std::string real = real_path(path);
  std::filesystem::create_directories(real, failure);
  if (std::filesystem::is_directory(real, ignored)) return kOk;
  errno = failure.value();
  return kErrCreate;
}

std::vector<std::string> list_directory(std::string_view path) {
  std::vector<std::string> names;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(real_path(path), error), end;
       !error && entry != end; entry.increment(error))
    names.push_back(entry->path().filename().string());
  std::sort(names.begin(), names.end());
  return names;
}

std::string normalised_path(std::string_view path) {
  std::vector<std::string_view> parts;
  const bool absolute = path.starts_with('/');
  for (std::size_t start = 0; start <= path.size();) {
    const std::size_t end = std::min(path.find('/', start), path.size());
    const std::string_view part = path.substr(start, end - start);
    start = end + 1;
    if (part.empty() || part == ".") continue;
    if (part != "..")
      parts.push_back(part);
    else if (!parts.empty() && parts.back() != "..")
      parts.pop_back();
    else if (!absolute)
      parts.push_back(part);
  }
  std::string result = absolute ? "/" : "";
  for (std::size_t i = 0; i < parts.size(); ++i) {
    if (i > 0) result += '/';
    result += parts[i];
  }
  return result.empty() && !path.empty() ? "." : result;
}

int64_t file_time_ns(std::string_view path) {
  struct stat status;
  if (stat(real_path(path).c_str(), &status) != 0) return -1;
  return status.st_mtim.tv_sec * int64_t{1'000'000'000} + status.st_mtim.tv_nsec;
}

}  // namespace qt7
