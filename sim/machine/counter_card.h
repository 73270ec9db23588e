// The counter board of a machine that is moved by hand, as its registers show it.
#pragma once
#include <array>
#include <cstdint>

namespace qt7::sim {

class CounterCard {
 public:
  static constexpr int kBase = 0x300;
  static constexpr uint8_t kDoneButton = 0x08, kHitButton = 0x10;

  uint8_t read(int address);
  void write(int address, uint8_t byte);

  uint8_t buttons = 0;  // those that are held
  std::array<uint32_t, 3> counters = {1000, 2000, 3000};
  int beeps = 0;

 private:
  int selected_ = 0;
  bool memory_bit_ = false;
  std::array<uint32_t, 3> latched_ = {};
};

}  // namespace qt7::sim
