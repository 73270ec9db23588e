#include "tests/fuzz/cage.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <fstream>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/text/format_text.h"
#include "tests/support/build_tree.h"

// Leaks don't matter in a process that reads one file. An abort shows where the process was.
extern "C" const char* __asan_default_options() {
  return "detect_leaks=0:handle_abort=1:exitcode=99:max_allocation_size_mb=1000:"
         "quarantine_size_mb=32";
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1:exitcode=99"; }

namespace qt7::fuzz {
namespace {

namespace fs = std::filesystem;
using test::build_path;

constexpr int kSanitizerStatus = 99, kNoCageStatus = 98, kLook_ms = 50;
constexpr long kMostMemory = 1500L << 20, kLargestFile = 64L << 20;

constexpr double kPatience_s = 8, kPatienceWithLoops_s = 0.6;

struct Progress {
  std::atomic<int> pieces;
  std::atomic<bool> may_run_for_ever;
};
Progress& progress = *static_cast<Progress*>(shared_memory(sizeof(Progress)));

void require(bool done, const char* what) {
  if (!done) std::perror(what), _exit(kNoCageStatus);
}

void write_to(const char* path, const std::string& text) {
  require(!!(std::ofstream(path) << text << std::flush), path);
}

void change_mount(const std::string& path, int flags, mount_attr change) {
  require(mount_setattr(AT_FDCWD, path.c_str(), flags, &change, sizeof change) == 0, path.c_str());
}

void allow(const std::string& path, uint64_t forbidden) {
  require(mount(path.c_str(), path.c_str(), nullptr, MS_BIND, nullptr) == 0, path.c_str());
  change_mount(path, 0, {0, forbidden, 0, 0});
}

std::string library_folder() {
  Dl_info library;
  dladdr(reinterpret_cast<void*>(&mount_setattr), &library);
  return fs::canonical(library.dli_fname).parent_path();
}

void lock_files(const std::vector<std::string>& programs) {
  change_mount("/", AT_RECURSIVE,
               {MOUNT_ATTR_RDONLY | MOUNT_ATTR_NOEXEC | MOUNT_ATTR_NODEV, 0, MS_PRIVATE, 0});
  // In the old /proc lie the open files of processes outside.
  require(mount("proc", "/proc", "proc", MS_RDONLY | MS_NOEXEC, nullptr) == 0, "/proc");
  allow("/dev/null", MOUNT_ATTR_NODEV);
  allow(library_folder(), MOUNT_ATTR_NOEXEC);
  for (const std::string& program : programs) allow(program, MOUNT_ATTR_NOEXEC);
}

// What the build has made for an installation, below a layer that takes all changes.
void make_tree(const std::string& place) {
  require(mount("tmpfs", place.c_str(), "tmpfs", MS_NOEXEC, "size=128m") == 0, "tmpfs");
  fs::current_path(place);
  for (const char* folder : {"tree", "work", "changes/temp", "changes/u/tmp"})
    fs::create_directories(folder);
  const std::string layers =
      "userxattr,upperdir=changes,workdir=work,lowerdir=" + build_path("vocabulary:") +
      build_path("settings:") + build_path("station");
  require(mount("overlay", "tree", "overlay", MS_NOEXEC, layers.c_str()) == 0, "overlay");
  fs::current_path("tree");
  setenv("QT7_ROOT", fs::current_path().c_str(), 1);
}

void limit_process(int report) {
  dup2(open("/dev/null", O_RDONLY), STDIN_FILENO);
  dup2(report, STDOUT_FILENO);
  dup2(report, STDERR_FILENO);
  const rlimit size = {kLargestFile, kLargestFile};
  setrlimit(RLIMIT_FSIZE, &size);
  std::signal(SIGXFSZ, SIG_IGN);
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  unsetenv("DISPLAY");
  setenv("ASAN_OPTIONS", __asan_default_options(), 1);
  setenv("UBSAN_OPTIONS", __ubsan_default_options(), 1);
}

struct Use {
  bool sleeps;
  double processor_s;
  long memory;
};

Use use_of(int pid) {
  std::string line;
  std::getline(std::ifstream(format_text("/proc/%d/stat", pid)), line);
  const auto fields = split_words(std::string_view(line).substr(line.rfind(')') + 1));
  constexpr int kState = 0, kUserTicks = 11, kSystemTicks = 12, kPages = 21;
  const auto field = [&](int n) { return parse_integer(fields.at(n)).value_or(0); };
  return {fields.at(kState) == "S",
          static_cast<double>(field(kUserTicks) + field(kSystemTicks)) / sysconf(_SC_CLK_TCK),
          static_cast<long>(field(kPages) * getpagesize())};
}

Outcome::Kind watch(int pid) {
  pollfd end = {static_cast<int>(syscall(SYS_pidfd_open, pid, 0)), POLLIN, 0};
  Outcome::Kind kind = Outcome::kTaken;
  int piece = -1;
  for (double since_s = 0, slept_s = 0; kind == Outcome::kTaken && poll(&end, 1, kLook_ms) == 0;) {
    const Use use = use_of(pid);
    const bool may_loop = progress.may_run_for_ever;
    if (piece != progress.pieces) piece = progress.pieces, since_s = use.processor_s, slept_s = 0;
    slept_s += use.sleeps * kLook_ms / 1000.0;
    if (use.processor_s - since_s + slept_s > (may_loop ? kPatienceWithLoops_s : kPatience_s))
      kind = may_loop ? Outcome::kLoop : Outcome::kHang;
    if (use.memory > kMostMemory) kind = Outcome::kRunaway;
  }
  if (kind != Outcome::kTaken) {
    constexpr int kTimeToTell_ms = 20000;
    kill(pid, kind == Outcome::kLoop ? SIGKILL : SIGABRT);
    if (poll(&end, 1, kTimeToTell_ms) == 0) kill(pid, SIGKILL);
  }
  close(end.fd);
  return kind;
}

}  // namespace

void* shared_memory(std::size_t size) {
  return mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
}

void begin_piece(bool may_run_for_ever) {
  std::fflush(stdout);
  ++progress.pieces;
  progress.may_run_for_ever = may_run_for_ever;
  if (ftruncate(STDERR_FILENO, 0) == 0) lseek(STDERR_FILENO, 0, SEEK_SET);
}

Outcome run_caged(const std::function<int()>& work, const std::vector<std::string>& programs) {
  progress.may_run_for_ever = false;
  const std::string place = build_path("fuzz/cage");
  fs::create_directories(place);
  const int report = memfd_create("report", 0), user = getuid(), group = getgid();
  std::fflush(stdout);
  constexpr int kApart = CLONE_NEWUSER | CLONE_NEWNS | CLONE_NEWPID | CLONE_NEWIPC | CLONE_NEWNET;
  const int pid = static_cast<int>(syscall(SYS_clone, kApart | SIGCHLD, 0, 0, 0, 0));
  require(pid >= 0, "user namespaces");
  if (pid == 0) {
    write_to("/proc/self/setgroups", "deny");
    write_to("/proc/self/uid_map", format_text("1 %d 1", user));
    write_to("/proc/self/gid_map", format_text("1 %d 1", group));
    lock_files(programs);
    make_tree(place);
    limit_process(report);
    std::atexit(std::abort);  // no file may end the program that reads it
    _exit(work());
  }
  Outcome outcome = {watch(pid), {}};
  int status = 0;
  waitpid(pid, &status, 0);
  std::ifstream told(format_text("/proc/self/fd/%d", report));
  outcome.report.assign(std::istreambuf_iterator<char>(told), {});
  close(report);
  if (outcome.kind != Outcome::kTaken || status == 0) return outcome;
  if (WIFEXITED(status) && WEXITSTATUS(status) == kNoCageStatus) std::exit(kNoCageStatus);
  const bool crashed = !WIFEXITED(status) || WEXITSTATUS(status) == kSanitizerStatus;
  outcome.kind = crashed ? Outcome::kCrash : Outcome::kRefused;
  return outcome;
}

}  // namespace qt7::fuzz
