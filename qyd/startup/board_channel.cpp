#include "qyd/startup/board_channel.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <iterator>
#include <utility>

#include "qt7/foundation/paths.h"

namespace qt7::qyd {

bool DeviceFile::open() {
  descriptor_ = ::open(real_path("/dev/imbed").c_str(), O_RDWR | O_CLOEXEC);
  return descriptor_ >= 0;
}
void DeviceFile::close() { ::close(std::exchange(descriptor_, -1)); }
bool DeviceFile::seek(int address) { return lseek(descriptor_, address, SEEK_SET) >= 0; }
bool DeviceFile::read(uint8_t& byte) { return ::read(descriptor_, &byte, 1) == 1; }
bool DeviceFile::write(uint8_t byte) { return ::write(descriptor_, &byte, 1) == 1; }

const char* terror(int code) {
  static constexpr const char* t_error[] = {
      "request timed out",     "address did not respond",   "can't open 2 imbed boards",
      "unable to open device", "unable to seek to address", "read error",
      "write error",           "device not opened"};
  return code < 0 && code >= -std::ssize(t_error) ? t_error[-code - 1] : nullptr;
}

int BoardChannel::OpenImbed(int address) {
  if (open_) return address == address_ ? 0 : kChannelInUse;
  if (!the_board_device().open()) return std::perror("/dev/imbed open error"), kChannelMissing;
  if (!the_board_device().seek(address)) {
    std::perror("/dev/imbed lseek error");
    the_board_device().close();
    return kSeekFailed;
  }
  open_ = true;
  address_ = address;
  failure_ = 0;
  return 0;
}

void BoardChannel::CloseImbed() {
  if (std::exchange(open_, false)) the_board_device().close();
  address_ = failure_ = 0;
}

void BoardChannel::WriteChan(int address, uint8_t byte) {
  if (reach(address, "WriteChan") && !the_board_device().write(byte))
    fail("WriteChan", kWriteFailed);
}

uint8_t BoardChannel::ReadChan(int address) {
  uint8_t byte = 0;
  if (!reach(address, "ReadChan")) return 0;
  if (the_board_device().read(byte)) return byte;
  fail("ReadChan", kReadFailed);
  return 0;
}

bool BoardChannel::reach(int address, const char* operation) {
  if (open_ && the_board_device().seek(address)) return true;
  fail(operation, open_ ? kSeekFailed : kChannelClosed);
  return false;
}

void BoardChannel::fail(const char* operation, ChannelCode code) {
  std::printf("%s error %d\n", operation, code);
  if (!failure_) failure_ = code;
}

}  // namespace qt7::qyd
