#include "qyd/files/staging.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "qt7/foundation/paths.h"
#include "qyd/files/file_lists.h"
#include "qyd/files/part_files.h"

namespace qt7::qyd {
namespace {

namespace fs = std::filesystem;

const std::string kHiddenName = ".staged-";
constexpr std::size_t kPiece = 8 << 20;  // bytes between two looks at the Stop button
constexpr mode_t kPermissions = 0777;

class Descriptor {
 public:
  Descriptor(const std::string& path, int flags, mode_t mode = 0)
      : number_(open(real_path(path).c_str(), flags | O_CLOEXEC, mode)) {}
  ~Descriptor() {
    if (number_ >= 0) close();
  }
  Descriptor(const Descriptor&) = delete;

  operator int() const { return number_; }
  int close() { return ::close(std::exchange(number_, -1)); }

 private:
  int number_;
};

void remove_tree(const std::string& path) {
  std::error_code ignored;
  fs::remove_all(real_path(path), ignored);
}

// What a crash has left. A folder that is in use is locked.
void clear_away_old_ones(const std::string& folder) {
  for (const std::string& name : list_directory(folder)) {
    if (!name.starts_with(kHiddenName)) continue;
    const Descriptor old(folder + name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW);
    if (old >= 0 && flock(old, LOCK_EX | LOCK_NB) == 0) remove_tree(folder + name);
  }
}

// These answer 0 or the system's error number.

int copy_bytes(const std::string& source, const std::string& target, Job& job) {
  const Descriptor from(source, O_RDONLY);
  struct stat status;
  if (from < 0 || fstat(from, &status)) return errno;
  Descriptor to(target, O_WRONLY | O_CREAT | O_EXCL, status.st_mode & kPermissions);
  if (to < 0) return errno;
  for (off_t left = status.st_size; left > 0 && job.goes_on();) {
    ssize_t count = copy_file_range(from, nullptr, to, nullptr, kPiece, 0);
    if (count <= 0) count = sendfile(to, from, nullptr, kPiece);  // between file systems
    if (count < 0) return errno;
    left = count ? left - count : 0;
  }
  const timespec times[] = {status.st_atim, status.st_mtim};
  futimens(to, times);
  return to.close() ? errno : 0;
}

int copy_entry(const Entry& source, const std::string& target, Job& job) {
  if (holds_passwords(source.path)) return EACCES;
  std::error_code error;
  switch (source.kind) {
    case Kind::kFile:
      return copy_bytes(source.path, target, job);
    case Kind::kFolder:
      return mkdir(real_path(target).c_str(), kPermissions) ? errno : 0;
    case Kind::kLink:
      fs::copy_symlink(real_path(source.path), real_path(target), error);
      return error.value();
    default:
      return access(real_path(source.path).c_str(), R_OK) ? errno : ENOTSUP;
  }
}

int settle(const std::string& path) {
  const Descriptor file(path, O_RDONLY);
  const auto wait_for_disk = StatFile(path) == Kind::kFolder ? syncfs : fsync;
  return file < 0 || wait_for_disk(file) ? errno : 0;
}

// A program that comes without compiled files that lie there must be newer than they: its text, and
// the library or commands that run.
void outdate_compiled_files(const std::string& staged, const Paths& coming,
                            const std::string& target) {
  const auto comes = [&coming](const std::string& name) {
    return std::ranges::binary_search(coming, name);
  };
  for (const std::string& name : list_directory(target)) {
    if (!has_suffix(name, kCompiledFiles) || comes(name)) continue;
    const std::string text = name.substr(0, name.size() - 2);
    for (const std::string& newer : {text, text + ".B", text + ".R"})
      if (comes(newer)) set_present_time(staged + "/" + newer);
  }
}

void move(const std::string& staged, const std::string& target, Job& job);

void merge(const std::string& staged, const std::string& target, Job& job) {
  chmod(real_path(staged).c_str(), S_IRWXU);
  if (identity_of(staged).value_or(Identity()).first !=
      identity_of(target).value_or(Identity()).first)
    return copy_whole(staged, target, job);  // such as the parts on a file server
  const Paths coming = list_directory(staged);
  outdate_compiled_files(staged, coming, target);
  for (const std::string& name : coming) move(staged + "/" + name, target + "/" + name, job);
}

// Isn't stopped: it is quick, and the files of a program belong together.
void move(const std::string& staged, const std::string& target, Job& job) {
  const std::string from = real_path(staged), to = real_path(target);
  const Kind there = StatFile(target);
  std::error_code ignored;
  if (there == Kind::kFolder && fs::is_directory(fs::symlink_status(from, ignored)))
    return merge(staged, target, job);
  const bool link_for_link = fs::is_symlink(from, ignored) && fs::is_symlink(to, ignored);
  if (there == Kind::kFolder && !link_for_link) return job.fail(target, EISDIR);
  if ((there == Kind::kFile && access(to.c_str(), W_OK)) || rename(from.c_str(), to.c_str()))
    job.fail(target, errno);
}

}  // namespace

Staging::Staging(const std::string& folder) {
  clear_away_old_ones(folder);
  std::string name = real_path(folder + kHiddenName + "XXXXXX");
  if (!mkdtemp(name.data())) {
    error_number_ = errno;
    return;
  }
  path_ = folder + name_of(name) + "/";
  lock_ = open(name.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  flock(lock_, LOCK_EX);
}

Staging::~Staging() {
  if (!path_.empty()) remove_tree(path_);
  if (lock_ >= 0) close(lock_);
}

int settle_names(const std::string& folder) {
  const Descriptor names(folder, O_RDONLY | O_DIRECTORY);
  if (names < 0 || fsync(names) == 0 || errno == EINVAL) return 0;  // as well as it can be done
  return errno;
}

void put_in_place(const std::string& staged, const std::string& target, Job& job) {
  if (const int error = settle(staged)) return job.fail(target, error);
  move(staged, target, job);
}

void copy_whole(const std::string& source, const std::string& target, Job& job) {
  const std::vector<Entry> entries = walk(source);
  if (entries.empty()) return job.fail(source, ENOENT);
  const Staging staging(StatFile(target) == Kind::kFolder ? target + "/" : folder_of(target));
  if (staging.error_number()) return job.fail(target, staging.error_number());
  const std::string staged = staging.path() + "copy";
  for (std::size_t n = 0; n < entries.size() && job.goes_on(n, entries.size()); ++n) {
    const std::string copy = staged + entries[n].path.substr(entries[0].path.size());
    const int error = copy_entry(entries[n], copy, job);
    if (!error) continue;
    job.fail(entries[n].path, error);
    if (n == 0 || error == ENOSPC || error == EDQUOT) return;
    remove_file(copy);
  }
  if (job.goes_on()) put_in_place(staged, target, job);
}

void set_present_time(const std::string& path) {
  utimensat(AT_FDCWD, real_path(path).c_str(), nullptr, AT_SYMLINK_NOFOLLOW);
}

}  // namespace qt7::qyd
