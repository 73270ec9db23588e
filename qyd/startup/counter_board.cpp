#include "qyd/startup/counter_board.h"

#include <cstdio>

namespace qt7::qyd {
namespace {

constexpr int kBase = 0x300;
enum Register {
  kSelect = 0,  // read: identity, status or the probe latch's first byte
  kControl = 2,
  kRearm = 6,
  kBeeper = 8,
  kLiveCounter = 0x10,
  kAxisErrors = 0x18,
  kTriggered = 0x1A,
  kZero = 0x1E
};
enum Selection { kNothing = 0, kX = 1, kY = 2, kZ = 3, kStatus = 4, kMemoryBit = 8 };
enum StatusBit : uint8_t {
  kSeated = 0x02,
  kEnableButton = 0x04,
  kDoneButton = 0x08,
  kHitButton = 0x10
};
constexpr uint8_t kButtons = kEnableButton | kDoneButton | kHitButton;
constexpr uint8_t kErrorBits = 0x70, kProbeOff = 0x06, kLatch = 0x01;
constexpr int kModeShift = 5, kSteadyReads = 3;

}  // namespace

uint8_t CounterBoard::inp(int offset) { return channel.ReadChan(kBase + offset); }

void CounterBoard::outp(int offset, uint8_t byte) { channel.WriteChan(kBase + offset, byte); }

uint8_t CounterBoard::read_selected(int selection, int offset) {
  outp(kSelect, selection);
  return inp(offset);
}

uint8_t CounterBoard::status() { return read_selected(kStatus, kSelect); }

CounterBoard::Counters CounterBoard::read_counters(int first_offset) {
  Counters counters = {};
  for (const int axis : {kX, kY, kZ}) {
    outp(kSelect, axis);
    for (int byte = 0; byte < 4; ++byte)
      counters[axis - kX] |= uint32_t{inp(first_offset + 2 * byte)} << 8 * byte;
  }
  outp(kSelect, kNothing);
  return counters;
}

CounterBoard::Counters CounterBoard::readl3() {
  const uint8_t mode = status() >> kModeShift;
  outp(kControl, kLatch);
  outp(kControl, mode & ~kLatch);
  return read_counters(kLiveCounter);
}

char CounterBoard::get_id() {
  if (const int code = channel.OpenImbed(kBase)) {
    std::printf("OpenImbed failed: %d\n", code & 0xFF);
    return 0;
  }
  const char identity = static_cast<char>(~inp(kSelect));
  return identity == 'E' || identity == 'M' ? identity : 0;
}

void CounterBoard::reset_id(bool homed) {
  outp(kSelect, homed ? kMemoryBit : kNothing);
  outp(kControl, 0);
}

bool CounterBoard::IsMX() {
  MXid_ = get_id();
  if (MXid_) {
    axinit();
    reset_id(IsMXHomed());
  }
  channel.CloseImbed();
  return MXid_ != 0;
}

void CounterBoard::axinit() {
  prben_ = mdone_ = mhit_ = prvalid_ = seated_ = false;
  trailing_edge_ = 0;
  maus_ = 0xFF;  // a button that is held now doesn't count
  for (const int axis : {kX, kY, kZ}) read_selected(axis, kAxisErrors);
  axis_errors = {};
  reset_id(false);
  probe_setup();
}

int CounterBoard::OpenMX() {
  if (const int code = channel.OpenImbed(kBase)) return code;
  axinit();
  MXid_ = 'E';
  return 0;
}

bool CounterBoard::mouse_debounce() {
  outp(kSelect, kStatus);
  for (int read = 0; read < kSteadyReads; ++read)
    if (inp(kSelect) & kButtons) return false;
  return true;
}

void CounterBoard::mouse() {
  if ((trailing_edge_ & kButtons) && !mouse_debounce()) return;
  const uint8_t now = status();
  trailing_edge_ = (now ^ maus_) & now;
  maus_ = now;
  if ((trailing_edge_ & kHitButton) && !mhit_ && !prvalid_) {
    latch1 = readl3();
    outp(kBeeper, 0);
    mhit_ = true;
  }
  if (trailing_edge_ & kDoneButton) mdone_ = true;
  if (trailing_edge_ & kEnableButton) prben_ = true;
}

bool CounterBoard::MXDown() {
  mouse();
  if (!mhit_ && !mdone_) return false;
  for (const int axis : {kX, kY, kZ}) read_selected(axis, kZero);
  reset_id(!channel.ierrno());
  if (!channel.ierrno()) MXid_ = 'M';
  return IsMXHomed();
}

void CounterBoard::probe_setup() {
  const uint8_t mode = status() >> kModeShift;
  outp(kControl, prben_ ? mode & ~kProbeOff : mode | kProbeOff);
  if (prben_) seated_ = false;
}

void CounterBoard::probe_debounce() {
  for (int read = 0; read < kSteadyReads; ++read)
    if (!(status() & kSeated)) return;
  outp(kRearm, 0);
  seated_ = !(read_selected(kX, kTriggered) & 1);
}

void CounterBoard::probe() {
  for (const int axis : {kX, kY, kZ})
    if (const uint8_t bits = read_selected(axis, kAxisErrors) & kErrorBits)
      axis_errors[axis - kX] = bits;
  if (!prben_) return;
  if (seated_ && (read_selected(kX, kTriggered) & 1)) {
    latch1 = read_counters(kSelect);
    prvalid_ = true;
    outp(kBeeper, 0);
    seated_ = false;
  }
  if (!seated_) probe_debounce();
}

}  // namespace qt7::qyd
