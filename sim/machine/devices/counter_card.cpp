#include "sim/machine/devices/counter_card.h"

#include <utility>

namespace qt7::sim {
namespace {

enum Register {
  kSelect = 0,
  kControl = 2,
  kRearm = 6,
  kBeeper = 8,
  kFirstLatched = 0x10,
  kErrors = 0x18,
  kTriggered = 0x1A,
  kZero = 0x1E
};
constexpr int kLastAxis = 3, kStatus = 4, kMemoryBit = 8, kLastTouched = 6, kLastLatched = 0x16;
constexpr uint8_t kProbeSeated = 0x02;

}  // namespace

uint8_t CounterCard::read(int address) {
  const int offset = address - kBase;
  if (selected_ == kStatus) return offset == kSelect ? buttons | (seated ? kProbeSeated : 0) : 0;
  if (selected_ < 1 || selected_ > kLastAxis)
    return offset == kSelect ? static_cast<uint8_t>(~(memory_bit_ ? 'M' : 'E')) : 0;
  if (offset <= kLastTouched)
    return static_cast<uint8_t>(touched_[selected_ - 1] >> offset / 2 * 8);
  if (offset == kErrors) return std::exchange(errors[selected_ - 1], 0);
  if (offset == kTriggered) return triggered_;
  if (offset == kZero) counters[selected_ - 1] = 0;
  if (offset < kFirstLatched || offset > kLastLatched) return 0;
  return static_cast<uint8_t>(latched_[selected_ - 1] >> (offset - kFirstLatched) / 2 * 8);
}

void CounterCard::write(int address, uint8_t byte) {
  const int offset = address - kBase;
  if (offset == kSelect) selected_ = byte;
  if (offset == kSelect && (byte == 0 || byte == kMemoryBit)) memory_bit_ = byte;
  if (offset == kControl && byte == 1) latched_ = counters;
  if (offset == kBeeper) ++beeps;
  if (offset == kRearm) triggered_ = false;
}

void CounterCard::touch() {
  seated = false;
  if (!std::exchange(triggered_, true)) touched_ = counters;
}

}  // namespace qt7::sim
