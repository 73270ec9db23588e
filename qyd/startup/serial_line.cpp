#include "qyd/startup/serial_line.h"

#include <fcntl.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <utility>

#include "qt7/foundation/paths.h"
#include "qt7/ipc/machine_hold.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

constexpr std::size_t kLongestLine = 400;
constexpr int kLineTimeOutTenths = 50;
constexpr double kLastWords_s = 1, kClaim_s = 3;

}  // namespace

const char* SerialLine::open(const PortEntry& port, std::string_view device, bool flow_control) {
  close();
  error_ = 0;
  const std::string path = real_path(device);
  descriptor_ = ::open(path.c_str(), O_RDWR | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
  if (descriptor_ < 0) {
    std::perror("ServoOpen()");
    std::fprintf(stderr, "The servo device is %s\n", path.c_str());
    return "unable to open servo device";
  }
  if (!wait_until([this] { return claim_line(descriptor_); }, kClaim_s)) {
    ::close(std::exchange(descriptor_, -1));  // without last words: somebody else is speaking
    return "another program uses the servo device, perhaps one of another installation";
  }
  const char* fault = !IOCTLbaudrate(descriptor_, port.line) ? "unable to set servo baud rate"
                      : !IOCTLrawmode(descriptor_, true)     ? "unable to set servo in rawmode"
                      : flow_control && !IOCTLxonxoff(descriptor_) ? "unable to set servo xon/xoff"
                      : !IOCTLtimeout(descriptor_, kLineTimeOutTenths)
                          ? "unable to set servo timeout"
                          : nullptr;
  fault ? close() : overtake();
  return fault;
}

void SerialLine::close() {
  if (descriptor_ < 0) return;
  // Closing a line that was stopped would wait for half a minute.
  const auto all_sent = [this] {
    int waiting = 0;
    send_unsent();
    ioctl(descriptor_, TIOCOUTQ, &waiting);
    return unsent_.empty() && waiting == 0;
  };
  if (!wait_until(all_sent, kLastWords_s)) tcflush(descriptor_, TCOFLUSH);
  ::close(std::exchange(descriptor_, -1));
  unsent_.clear();
}

void SerialLine::write(std::string_view bytes) {
  unsent_ += bytes;
  send_unsent();
}

void SerialLine::send_unsent() {
  if (unsent_.empty()) return;
  const ssize_t sent = ::write(descriptor_, unsent_.data(), unsent_.size());
  if (sent >= 0) {
    unsent_.erase(0, sent);
  } else if (errno != EAGAIN && errno != EINTR) {
    error_ = errno;
    std::perror("writeservo()");
    unsent_.clear();
  }
}

void SerialLine::overtake() {
  unsent_.clear();
  unread_.clear();
  overlong_ = false;
  tcflush(descriptor_, TCIFLUSH);
  tcflow(descriptor_, TCOOFF);  // only what was stopped this way can be started again
  tcflow(descriptor_, TCOON);
}

std::string SerialLine::read() {
  send_unsent();
  char bytes[4096];
  const ssize_t count = ::read(descriptor_, bytes, sizeof bytes);
  if (count < 0 && errno != EAGAIN && errno != EINTR) error_ = errno;
  return std::string(bytes, std::max<ssize_t>(count, 0));
}

std::optional<std::string> SerialLine::next_line() {
  constexpr std::string_view kEnds("\n\0", 2);
  if (unread_.find_first_of(kEnds) == unread_.npos) {
    const double now = the_shell_window().now_s();
    if (now - last_input_s_ > kLineTimeOutTenths / 10.0) unread_.clear(), overlong_ = false;
    if (const std::string bytes = read(); !bytes.empty()) unread_ += bytes, last_input_s_ = now;
  }
  for (std::size_t end; (end = unread_.find_first_of(kEnds)) != unread_.npos;) {
    const std::string line = unread_.substr(0, end + 1);
    unread_.erase(0, end + 1);
    if (!std::exchange(overlong_, false) && line.size() < kLongestLine) return line;
  }
  if (unread_.size() >= kLongestLine) unread_.clear(), overlong_ = true;
  return {};
}

void SerialLine::readoffjunk(double seconds) {
  wait_until([this] { return read(), called_off(); }, seconds);
  unread_.clear();
  overlong_ = false;
}

}  // namespace qt7::qyd
