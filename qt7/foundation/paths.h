// Where the system's directory tree stands on this machine.
//
// All code names files as the system knows them: "/u/qt7/...", "/u/tmp/...", "/temp/...", the key
// files under "/usr/bin". Whatever touches the disk passes such a path through real_path; the
// wrappers of alloc.h, safe_file.h and this file do so themselves.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

// The value of QT7_ROOT (read at each call) in front of a path of the system's tree. Other absolute
// paths, relative ones, and paths that already have the root in front come back unchanged. A name
// under /dev is taken from the tree when it exists there.
std::string real_path(std::string_view system_path);

bool file_exists(std::string_view path);
// Size in bytes, -1 when there is no such file.
int64_t file_size(std::string_view path);
// 0 when the file is gone afterwards (also when there was none), else kErrRemove.
int remove_file(std::string_view path);
// Makes the directory and those above it. 0 or kErrCreate, with the reason in errno.
int make_directories(std::string_view path);
// Names in a directory, sorted by byte, without "." and "..".
std::vector<std::string> list_directory(std::string_view path);
// The path without "." and ".." parts and doubled slashes; does not look at the disk.
std::string normalised_path(std::string_view path);
// Time of last change in nanoseconds since 1970, -1 when there is no such file.
int64_t file_time_ns(std::string_view path);

}  // namespace qt7
