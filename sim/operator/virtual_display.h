// An X display without a screen, for the time of this program. DISPLAY names it.
#pragma once
#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

namespace qt7::sim {

class VirtualDisplay {
 public:
  // QT7_SCREEN names another size.
  explicit VirtualDisplay(const char* screen = "800x600x24") {
    if (const char* wanted = std::getenv("QT7_SCREEN")) screen = wanted;
    int ready[2];
    if (pipe(ready) != 0) return;
    server_ = fork();
    if (server_ == 0) {
      // It ends with the program, and never keeps its output open.
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      const int nowhere = open("/dev/null", O_RDWR);
      for (int stream = 0; stream < 3; ++stream) dup2(nowhere, stream);
      close(ready[0]);
      const std::string descriptor = std::to_string(ready[1]);
      execlp("Xvfb", "Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", screen, "-noreset",
             "-nolisten", "tcp", nullptr);
      _exit(127);
    }
    close(ready[1]);
    // The server writes its number once it takes clients.
    char digit;
    while (read(ready[0], &digit, 1) == 1 && digit != '\n') number_ += digit;
    close(ready[0]);
    if (!number_.empty()) setenv("DISPLAY", (":" + number_).c_str(), 1);
  }
  ~VirtualDisplay() {
    if (server_ <= 0) return;
    // One signal could come just before it waits for the next event, and be missed.
    while (waitpid(server_, nullptr, WNOHANG) == 0) {
      kill(server_, SIGTERM);
      usleep(5000);
    }
  }
  VirtualDisplay(const VirtualDisplay&) = delete;

  bool is_ready() const { return !number_.empty(); }

 private:
  pid_t server_ = -1;
  std::string number_;
};

}  // namespace qt7::sim
