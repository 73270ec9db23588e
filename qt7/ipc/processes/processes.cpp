#include "qt7/ipc/processes/processes.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <string>
#include <thread>

#include "qt7/foundation/paths.h"
#include "qt7/ipc/owner_only.h"

namespace qt7 {
namespace {

// When the process started, in the system's ticks; -1 when it has ended.
int64_t start_of(int pid) {
  if (pid <= 0) return -1;
  FILE* file = fopen(("/proc/" + std::to_string(pid) + "/stat").c_str(), "re");
  if (!file) return -1;
  char line[1024] = "";
  const bool read = fgets(line, sizeof line, file) != nullptr;
  fclose(file);
  // The program's name stands in brackets and may hold anything.
  const char* rest = read ? std::strrchr(line, ')') : nullptr;
  char state = 'X';
  long long started = -1;
  if (!rest || sscanf(rest + 1,
                      " %c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %*u %*u %*d %*d %*d %*d %*d %*d "
                      "%lld",
                      &state, &started) != 2)
    return -1;
  return state == 'Z' || state == 'X' ? -1 : started;
}

int open_key_file(std::string_view key_file) {
  return open(real_path(key_file).c_str(), O_RDONLY | O_CLOEXEC);
}

}  // namespace

ProcessMark::ProcessMark(int pid) : pid_(pid), started_(start_of(pid)) {}

bool ProcessMark::alive() const { return started_ >= 0 && pid_ > 0 && start_of(pid_) == started_; }

bool process_exists(int pid) { return pid > 0 && (kill(pid, 0) == 0 || errno == EPERM); }

int start_program(std::string_view path, const std::vector<std::string>& arguments) {
  std::vector<char*> words;
  for (const std::string& argument : arguments)
    words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);
  // What this process ignores or holds back would stay so in the new program.
  sigset_t all, none;
  sigfillset(&all);
  sigemptyset(&none);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
  pid_t pid = -1;
  const int error =
      posix_spawn(&pid, real_path(path).c_str(), nullptr, &attributes, words.data(), environ);
  posix_spawnattr_destroy(&attributes);
  if (error == 0) return pid;
  errno = error;
  return -1;
}

void ServingLock::release() {
  if (descriptor_ >= 0) close(descriptor_);
  descriptor_ = -1;
}

bool ServingLock::take(std::string_view key_file, int timeout_ms) {
  if (descriptor_ < 0) descriptor_ = open_key_file(key_file);
  if (descriptor_ < 0) return false;
  leave_lock_to_owner(descriptor_);
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + std::chrono::milliseconds(timeout_ms);
  while (flock(descriptor_, LOCK_EX | LOCK_NB) != 0) {
    if (Clock::now() >= end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return true;
}

bool is_served(std::string_view key_file) {
  const int descriptor = open_key_file(key_file);
  if (descriptor < 0) return false;
  const bool served = flock(descriptor, LOCK_SH | LOCK_NB) != 0;
  close(descriptor);
  return served;
}

}  // namespace qt7
