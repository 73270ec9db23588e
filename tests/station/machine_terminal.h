// The terminal in which a station on the simulated machine was started. What is typed there happens
// at the machine.
#pragma once
#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>

#include "tests/system/running_system.h"

namespace qt7::test {

class MachineTerminal {
 public:
  explicit MachineTerminal(const PrivateTree& tree) : tree_(tree) {
    EXPECT_EQ(unlockpt(keys_), 0);
    input_ = open(ptsname(keys_), O_RDONLY | O_NOCTTY | O_CLOEXEC);
    termios mode = {};
    tcgetattr(input_, &mode);
    mode.c_lflag &= ~ECHO;
    tcsetattr(input_, TCSANOW, &mode);
  }
  ~MachineTerminal() { close(keys_), close(input_); }
  MachineTerminal(const MachineTerminal&) = delete;

  // The programs that `start` starts have it as their standard input.
  void lend_to(const std::function<void()>& start) const {
    const int own_input = dup(STDIN_FILENO);
    dup2(input_, STDIN_FILENO);
    start();
    dup2(own_input, STDIN_FILENO);
    close(own_input);
  }

  // Until it has been read.
  void type(const std::string& lines) const {
    EXPECT_EQ(write(keys_, lines.data(), lines.size()), std::ssize(lines));
    pollfd unread = {input_, POLLIN, 0};
    EXPECT_TRUE(wait_for([&] { return poll(&unread, 1, 0) == 0; })) << lines;
  }
  // Once the link has been told all that the window wants of it, and has asked for the position.
  void type_when_heard(const std::string& lines) const {
    const std::filesystem::path traffic = tree_("/u/tmp/traffic");
    const auto before = static_cast<std::streamoff>(std::filesystem::file_size(traffic));
    EXPECT_TRUE(wait_for([&] {
      std::ifstream since(traffic);
      since.seekg(before);
      return std::count(std::istreambuf_iterator<char>(since), {}, '<') > 1;
    }));
    type(lines);
  }

 private:
  const PrivateTree& tree_;
  int keys_ = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC), input_ = -1;
};

}  // namespace qt7::test
