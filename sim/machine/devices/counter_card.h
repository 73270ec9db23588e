// The counter board of a machine that is moved by hand, as its registers show it.
#pragma once
#include <array>
#include <cstdint>

namespace qt7::sim {

class CounterCard {
 public:
  static constexpr int kBase = 0x300;
  static constexpr uint8_t kEnableButton = 0x04, kDoneButton = 0x08, kHitButton = 0x10;

  uint8_t read(int address);
  void write(int address, uint8_t byte);

  void touch();  // the probe leaves its seat; an armed latch takes the counters

  bool seated = true;
  std::array<uint8_t, 3> errors = {};  // of each axis, until they are read
  uint8_t buttons = 0;                 // those that are held
  std::array<uint32_t, 3> counters = {1000, 2000, 3000};
  int beeps = 0;

 private:
  int selected_ = 0;
  bool memory_bit_ = false, triggered_ = false;
  std::array<uint32_t, 3> latched_ = {}, touched_ = {};
};

}  // namespace qt7::sim
