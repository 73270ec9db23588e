#include "printplot/source/device.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <thread>
#include <utility>

#include "qt7/foundation/paths.h"
#include "qt7/ipc/serial_ports.h"

namespace qt7::driver {
namespace {

using Clock = std::chrono::steady_clock;

void pause_briefly() { std::this_thread::sleep_for(std::chrono::milliseconds(5)); }

}  // namespace

Device::Device(std::string path, std::optional<int32_t> line_word)
    : path_(real_path(path)), line_word_(line_word) {}

bool Device::open_first() {
  struct stat status;
  if (stat(path_.c_str(), &status) != 0) return false;
  is_file_ = S_ISREG(status.st_mode);
  is_pipe_ = S_ISFIFO(status.st_mode);
  return open(O_TRUNC) || (is_pipe_ && errno == ENXIO);
}

void Device::use_xon_xoff() {
  xon_xoff_ = true;
  if (is_serial() && descriptor_ >= 0) IOCTLxonxoff(descriptor_);
}

bool Device::WRITE(std::string_view bytes) {
  if (bytes.empty()) return true;
  if (was_removed()) close();
  if (!await_open()) return false;
  for (auto end = Clock::now() + timeout_; !bytes.empty();) {
    const ssize_t taken = write(descriptor_, bytes.data(), bytes.size());
    if (taken > 0) {
      bytes.remove_prefix(static_cast<std::size_t>(taken));
      bytes_taken_ += static_cast<uint64_t>(taken);
      end = Clock::now() + timeout_;
    } else if (taken < 0 && errno != EAGAIN && errno != EINTR) {
      close();
      return false;
    } else if (Clock::now() >= end) {
      errno = ETIMEDOUT;
      return false;
    } else {
      await_room();
    }
  }
  return await_empty_line();
}

void Device::reopen() {
  close();
  open();  // if it fails now, the next write tries again
}

// A print file that somebody took away is begun anew; a port that has gone must not become a file.
bool Device::open(int more_flags) {
  const int flags = O_WRONLY | O_APPEND | O_NONBLOCK | O_NOCTTY | O_CLOEXEC;
  descriptor_ = ::open(path_.c_str(), flags | more_flags | (is_file_ ? O_CREAT : 0), 0600);
  if (descriptor_ < 0) return false;
  if (line_word_) {
    IOCTLrawmode(descriptor_, true);
    IOCTLbaudrate(descriptor_, *line_word_);
    if (xon_xoff_) IOCTLxonxoff(descriptor_);
  }
  return true;
}

bool Device::await_open() {
  const auto end = Clock::now() + timeout_;
  while (descriptor_ < 0 && !open()) {
    const bool may_come = errno == EBUSY || errno == EAGAIN || (is_pipe_ && errno == ENXIO);
    if (!may_come || Clock::now() >= end) return false;
    pause_briefly();
  }
  return true;
}

// Parallel ports say that they have room at any time, hence the pause.
void Device::await_room() const {
  constexpr int kLookAgainMs = 100;
  pollfd wish = {descriptor_, POLLOUT, 0};
  if (poll(&wish, 1, 0) > 0)
    pause_briefly();
  else
    poll(&wish, 1, kLookAgainMs);
}

bool Device::await_empty_line() const {
  if (!is_serial() || !isatty(descriptor_)) return true;
  auto end = Clock::now() + timeout_;
  for (int waiting = 0, before = 0;; before = waiting) {
    if (ioctl(descriptor_, TIOCOUTQ, &waiting) != 0) {
      std::perror("PlotterOutput() ioctl/TCSBRK failed");
      return false;
    }
    if (waiting == 0) return true;
    if (waiting != before) end = Clock::now() + timeout_;
    if (Clock::now() >= end) {
      errno = ETIMEDOUT;
      return false;
    }
    pause_briefly();
  }
}

bool Device::was_removed() const {
  struct stat status;
  return is_file_ && fstat(descriptor_, &status) == 0 && status.st_nlink == 0;
}

void Device::close() {
  if (descriptor_ < 0) return;
  const int reason = errno;
  // What a stopped line still holds belongs to a failed job, and closing would wait for it.
  int waiting = 0;
  if (is_serial() && ioctl(descriptor_, TIOCOUTQ, &waiting) == 0 && waiting > 0)
    tcflush(descriptor_, TCOFLUSH);
  ::close(std::exchange(descriptor_, -1));
  errno = reason;
}

}  // namespace qt7::driver
