#include "sim/machine/devices/pty.h"

#include <fcntl.h>
#include <stdlib.h>
#include <termios.h>
#include <unistd.h>

#include <chrono>
#include <ctime>

namespace qt7::sim {

void Terminal::close() {
  if (!name_.empty()) unlink(name_.c_str());
  if (user_ >= 0) ::close(user_);
  if (controller_ >= 0) ::close(controller_);
  user_ = controller_ = -1;
  name_.clear();
  unsent_.clear();
}

pollfd Terminal::watched() const {
  return {controller_, static_cast<short>(unsent_.empty() ? POLLIN : POLLIN | POLLOUT), 0};
}

bool Terminal::open(const std::string& name) {
  close();
  controller_ = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC | O_NONBLOCK);
  if (controller_ < 0 || grantpt(controller_) || unlockpt(controller_)) return false;
  const std::string device = ptsname(controller_);
  user_ = ::open(device.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC);
  if (user_ < 0) return false;
  termios line;
  tcgetattr(user_, &line);
  cfmakeraw(&line);
  tcsetattr(user_, TCSANOW, &line);
  unlink(name.c_str());
  if (symlink(device.c_str(), name.c_str())) return false;
  name_ = name;
  return true;
}

std::string Terminal::read() {
  char bytes[4096];
  const ssize_t count = ::read(controller_, bytes, sizeof bytes);
  return count > 0 ? std::string(bytes, count) : std::string();
}

void Terminal::write(std::string_view bytes) {
  constexpr std::size_t kMostUnsent = 1 << 16;  // nobody listens
  if (controller_ < 0) return;
  if (unsent_.size() < kMostUnsent) unsent_ += bytes;
  const ssize_t count = unsent_.empty() ? 0 : ::write(controller_, unsent_.data(), unsent_.size());
  if (count > 0) unsent_.erase(0, count);
}

TrafficLog::~TrafficLog() {
  for (int i : {0, 1})
    if (!lines_[i].empty()) finish_line(lines_[i], "<>"[i]);
  if (file_) fclose(file_);
}

bool TrafficLog::open(const std::string& path) {
  file_ = fopen(path.c_str(), "we");
  return file_ != nullptr;
}

void TrafficLog::write(char direction, std::string_view bytes) {
  if (!file_) return;
  std::string& line = lines_[direction == '>'];
  for (const char byte : bytes) {
    const unsigned char code = byte;
    if (byte == '\n') {
      finish_line(line, direction);
    } else if (byte == '\r') {
      continue;
    } else if (code < ' ') {  // control bytes stand alone
      line += '^';
      line += static_cast<char>(code + '@');
      finish_line(line, direction);
    } else if (code >= 0x7f) {
      constexpr char kDigits[] = "0123456789ABCDEF";
      line += {'<', kDigits[code >> 4], kDigits[code & 15], '>'};
    } else {
      line += byte;
    }
  }
  fflush(file_);
}

void TrafficLog::finish_line(std::string& line, char direction) {
  using namespace std::chrono;
  const auto now = system_clock::now().time_since_epoch();
  const std::time_t seconds = duration_cast<std::chrono::seconds>(now).count();
  char time[16];
  strftime(time, sizeof time, "%H:%M:%S", localtime(&seconds));
  fprintf(file_, "%s.%03d %c %s\n", time,
          static_cast<int>(duration_cast<milliseconds>(now).count() % 1000), direction,
          line.c_str());
  line.clear();
}

}  // namespace qt7::sim
