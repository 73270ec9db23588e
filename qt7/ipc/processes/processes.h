// Whether another process still runs, though its id may have been given to a new one, and which
// process owns a key file's queue.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

class ProcessMark {
 public:
  ProcessMark() = default;
  explicit ProcessMark(int pid);
  int pid() const { return pid_; }
  bool alive() const;  // false for an ended one that its parent hasn't asked about yet

 private:
  int pid_ = 0;
  int64_t started_ = -1;
};
bool process_exists(int pid);  // quick, but true for an ended child and for a new process

// Starts a program of the system's tree with plain signal handling. Its process id, or -1 and
// errno.
int start_program(std::string_view path, const std::vector<std::string>& arguments);

// Held by the one process that serves the queue of a key file, until it ends however it may.
class ServingLock {
 public:
  ServingLock() = default;
  ~ServingLock() { release(); }
  ServingLock(const ServingLock&) = delete;
  ServingLock& operator=(const ServingLock&) = delete;
  bool take(std::string_view key_file, int timeout_ms);
  void release();

 private:
  int descriptor_ = -1;
};
bool is_served(std::string_view key_file);

}  // namespace qt7
