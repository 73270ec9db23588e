// The port, pipe or file behind which a printer stands. Nothing here waits longer than the time-out
// for a printer that takes no byte, and after a failure the next write tries afresh.
#pragma once
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace qt7::driver {

class Device {
 public:
  // line_word: the control flags, when it is a serial line.
  Device(std::string path, std::optional<int32_t> line_word);
  ~Device() { close(); }
  Device(const Device&) = delete;

  // The only time that a print file is emptied. A pipe may get its reader later.
  [[nodiscard]] bool open_first();
  void set_timeout(std::chrono::milliseconds timeout) { timeout_ = timeout; }
  void use_xon_xoff();

  // True when every byte was taken and has left the line.
  [[nodiscard]] bool WRITE(std::string_view bytes);
  // Whoever collects the bytes at the other end sees that a job is complete.
  void reopen();

  bool is_serial() const { return line_word_.has_value(); }
  uint64_t bytes_taken() const { return bytes_taken_; }

 private:
  bool open(int more_flags = 0);
  bool await_open();
  void await_room() const;
  bool await_empty_line() const;
  bool was_removed() const;
  void close();

  std::string path_;
  std::optional<int32_t> line_word_;
  std::chrono::milliseconds timeout_ = std::chrono::seconds(60);
  bool xon_xoff_ = false, is_file_ = false, is_pipe_ = false;
  int descriptor_ = -1;
  uint64_t bytes_taken_ = 0;
};

}  // namespace qt7::driver
