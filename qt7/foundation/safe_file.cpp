#include "qt7/foundation/safe_file.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"

namespace qt7 {
namespace {

// Where a name finally leads, so that a link to a file stays a link.
std::string behind_links(const std::string& path) {
  char* resolved = realpath(path.c_str(), nullptr);
  if (!resolved) return path;
  std::string result = resolved;
  free(resolved);
  return result;
}

std::string folder_of(const std::string& path) {
  const std::size_t slash = path.rfind('/');
  return slash == path.npos ? "./" : path.substr(0, slash + 1);
}

constexpr std::string_view kBeside = ".new-XXXXXX";

// The lock tells others that the file's writer is alive.
int make_locked_file(const std::string& folder, std::string& path) {
  for (;;) {
    path = folder + std::string(kBeside);
    const int descriptor = mkostemp(path.data(), O_CLOEXEC);
    struct stat status;
    if (descriptor < 0 || flock(descriptor, LOCK_EX) != 0 || fstat(descriptor, &status) != 0 ||
        status.st_nlink > 0)
      return descriptor;
    ::close(descriptor);  // it was cleared away before it had its lock
  }
}

// Clears away what killed writers have left, and waits until the new name is on the disk.
bool settle_folder(const std::string& folder) {
  DIR* entries = opendir(folder.c_str());
  if (!entries) return true;  // one that may only be written to
  while (const dirent* entry = readdir(entries)) {
    const std::string_view name = entry->d_name;
    if (name.size() != kBeside.size() || !name.starts_with(".new-")) continue;
    const int left =
        openat(dirfd(entries), entry->d_name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (left < 0) continue;
    if (flock(left, LOCK_EX | LOCK_NB) == 0) unlinkat(dirfd(entries), entry->d_name, 0);
    ::close(left);
  }
  const bool synced = fsync(dirfd(entries)) == 0 || errno == EINVAL;  // not all file systems can
  closedir(entries);
  return synced;
}

mode_t mode_for_new_files() {
  const mode_t mask = umask(0);
  umask(mask);
  return 0666 & ~mask;
}

bool is_same_file(const std::string& a, const std::string& b) {
  struct stat first, second;
  return stat(a.c_str(), &first) == 0 && stat(b.c_str(), &second) == 0 &&
         first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

}  // namespace

SafeFile::~SafeFile() {
  if (file_) fclose(file_);
  if (!beside_.empty()) unlink(beside_.c_str());
}

int SafeFile::open(std::string_view path) {
  if (file_) return kErrCreate;
  failed_ = false;
  target_ = behind_links(real_path(path));
  struct stat old;
  const bool replaces = stat(target_.c_str(), &old) == 0;
  if (replaces && access(target_.c_str(), W_OK) != 0) return kErrCreate;
  if (replaces && !S_ISREG(old.st_mode)) {  // a device or a pipe is written to, never replaced
    file_ = fopen(target_.c_str(), "w");
    return file_ ? kOk : kErrCreate;
  }
  std::string beside;
  const int descriptor = make_locked_file(folder_of(target_), beside);
  if (descriptor < 0) return kErrCreate;
  beside_ = beside;
  // Only the superuser can keep another owner; for others the file becomes theirs.
  const bool keeps_owner = replaces && fchown(descriptor, old.st_uid, old.st_gid) == 0;
  const mode_t mode = replaces ? old.st_mode & (keeps_owner ? 07777 : 0777) : mode_for_new_files();
  file_ = fchmod(descriptor, mode) == 0 ? fdopen(descriptor, "w") : nullptr;
  if (file_) return kOk;
  ::close(descriptor);
  return kErrCreate;
}

int SafeFile::write(std::string_view bytes) { return write(bytes.data(), bytes.size()); }

int SafeFile::write(const void* bytes, std::size_t size) {
  if (!file_) return kErrWrite;
  if (size > 0 && fwrite(bytes, 1, size, file_) != size) failed_ = true;
  return failed_ ? kErrWrite : kOk;
}

int SafeFile::commit(bool survives_crash) {
  if (!file_) return kErrWrite;
  if (fflush(file_) != 0 || ferror(file_)) failed_ = true;
  if (survives_crash && !beside_.empty() && !failed_ && fdatasync(fileno(file_)) != 0)
    failed_ = true;
  const int lock = beside_.empty() ? -1 : fcntl(fileno(file_), F_DUPFD_CLOEXEC, 0);
  if (fclose(file_) != 0) failed_ = true;
  file_ = nullptr;
  if (beside_.empty()) return failed_ ? kErrWrite : kOk;
  if (!failed_ && rename(beside_.c_str(), target_.c_str()) != 0) failed_ = true;
  if (failed_) unlink(beside_.c_str());
  if (lock >= 0) ::close(lock);
  beside_.clear();
  if (survives_crash && !failed_ && !settle_folder(folder_of(target_))) failed_ = true;
  return failed_ ? kErrWrite : kOk;
}

int replace_file(std::string_view path, std::string_view bytes) {
  SafeFile file;
  if (const int result = file.open(path)) return result;
  if (const int result = file.write(bytes)) return result;
  return file.commit();
}

int read_file(std::string_view path, std::string& bytes) {
  bytes.clear();
  FILE* file = fopen(real_path(path).c_str(), "re");
  if (!file) return errno == ENOENT || errno == ENOTDIR ? kErrFileMissing : kErrRead;
  if (struct stat about; fstat(fileno(file), &about) == 0 && S_ISREG(about.st_mode))
    bytes.reserve(about.st_size);
  std::array<char, 65536> block;
  while (const std::size_t count = fread(block.data(), 1, block.size(), file))
    bytes.append(block.data(), count);
  const bool failed = ferror(file);
  fclose(file);
  return failed ? kErrRead : kOk;
}

int copy_file(std::string_view target, std::string_view source) {
  const std::string from = real_path(source);
  if (is_same_file(from, real_path(target))) return kOk;
  FILE* file = fopen(from.c_str(), "re");
  if (!file) return errno == ENOENT || errno == ENOTDIR ? kErrFileMissing : kErrRead;
  SafeFile copy;
  int result = copy.open(target);
  std::array<char, 65536> block;
  while (result == kOk) {
    const std::size_t count = fread(block.data(), 1, block.size(), file);
    if (count == 0) break;
    result = copy.write(block.data(), count);
  }
  if (result == kOk && ferror(file)) result = kErrRead;
  fclose(file);
  return result == kOk ? copy.commit() : result;
}

FILE* open_scratch(std::string_view path, const char* mode) {
  const std::string real = real_path(path);
  const bool updates = std::strchr(mode, '+') != nullptr;
  int flags = O_CLOEXEC | O_NOFOLLOW | O_NOCTTY;
  if (mode[0] == 'r') {
    const int descriptor = ::open(real.c_str(), flags | (updates ? O_RDWR : O_RDONLY));
    return descriptor < 0 ? nullptr : fdopen(descriptor, mode);
  }
  flags |= (updates ? O_RDWR : O_WRONLY) | O_CREAT | (mode[0] == 'a' ? O_APPEND : 0);
  // Somebody else's file under the name, or one that other names lead to, gives way to a new one.
  struct stat status;
  if (lstat(real.c_str(), &status) == 0 && S_ISREG(status.st_mode) &&
      (status.st_uid != geteuid() || status.st_nlink > 1)) {
    if (unlink(real.c_str()) != 0) return nullptr;
    flags |= O_EXCL;
  }
  const int descriptor = ::open(real.c_str(), flags, 0600);
  if (descriptor < 0) return nullptr;
  if (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode) || status.st_uid != geteuid() ||
      fchmod(descriptor, 0600) != 0 || (mode[0] == 'w' && ftruncate(descriptor, 0) != 0)) {
    ::close(descriptor);
    return nullptr;
  }
  return fdopen(descriptor, mode);
}

}  // namespace qt7
