// Another program on the display, such as a window manager, for the time of this object.
#pragma once
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

namespace qt7::test {

class Neighbour {
 public:
  explicit Neighbour(const std::string& command) : id_(fork()) {
    if (id_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      execl("/bin/sh", "sh", "-c", ("exec " + command + " 2>/dev/null").c_str(), nullptr);
      _exit(127);
    }
  }
  // Some window managers miss a SIGTERM that comes just before they wait for the next event.
  ~Neighbour() {
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
  }
  Neighbour(const Neighbour&) = delete;

 private:
  pid_t id_;
};

}  // namespace qt7::test
