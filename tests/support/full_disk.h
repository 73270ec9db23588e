// While the object lives, no file grows beyond a size.
#pragma once
#include <sys/resource.h>

#include <csignal>

namespace qt7::test {

class FullDisk {
 public:
  explicit FullDisk(rlim_t size) {
    getrlimit(RLIMIT_FSIZE, &usual_);
    const rlimit small = {size, usual_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &usual_);
    std::signal(SIGXFSZ, handler_);
  }
  FullDisk(const FullDisk&) = delete;

 private:
  rlimit usual_;
  void (*handler_)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

}  // namespace qt7::test
