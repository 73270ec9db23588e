// The way to the counter board's registers: a device whose file offset is a register's address.
#pragma once
#include <cstdint>

namespace qt7::qyd {

class BoardDevice {
 public:
  virtual ~BoardDevice() = default;
  virtual bool open() = 0;
  virtual void close() = 0;
  virtual bool seek(int address) = 0;
  virtual bool read(uint8_t& byte) = 0;
  virtual bool write(uint8_t byte) = 0;
};
BoardDevice& the_board_device();  // defined in each program's wiring.cpp

// "/dev/imbed"
class DeviceFile : public BoardDevice {
 public:
  bool open() override;
  void close() override;
  bool seek(int address) override;
  bool read(uint8_t& byte) override;
  bool write(uint8_t byte) override;

 private:
  int descriptor_ = -1;
};

enum ChannelCode : int {
  kChannelInUse = -3,
  kChannelMissing = -4,
  kSeekFailed = -5,
  kReadFailed = -6,
  kWriteFailed = -7,
  kChannelClosed = -8
};
const char* terror(int code);  // null for others than -1 to -8

class BoardChannel {
 public:
  ~BoardChannel() { CloseImbed(); }

  int OpenImbed(int address);  // 0 or a ChannelCode
  void CloseImbed();
  void WriteChan(int address, uint8_t byte);
  uint8_t ReadChan(int address);           // 0 when it fails
  int ierrno() const { return failure_; }  // of the first failure since it was opened

 private:
  bool reach(int address, const char* operation);
  void fail(const char* operation, ChannelCode code);

  bool open_ = false;
  int address_ = 0, failure_ = 0;
};

}  // namespace qt7::qyd
