// What the bytes of an option's record say. data/commands sets the bits by words.
#pragma once
#include <cstdint>

namespace qt7::option_bit {

enum Flags : uint8_t {
  kMoves = 0x01,
  kTurnsWrist = 0x02,
  kTurnsTable = 0x04,
  kMovesScanning = 0x08,
  kChangesTool = 0x10,
  kHits = 0x20,
  kAutomatic = 0x80
};

enum Lists : uint8_t {
  kOnPalette = 0x1,
  kInKeyboardList = 0x2,
  kMayBeKeyed = 0x4,
  kAllSlots = 0x8
};

enum Placement : uint8_t {
  kNotInScan = 0x01,
  kOnlyInScan = 0x02,
  kNotInCalled = 0x04,
  kOnlyInCalled = 0x08,
  kNotInAlignment = 0x10,
  kOnlyInAlignment = 0x20
};

enum Controller : uint8_t {
  kUpdatesProbe = 0x01,
  kWaits = 0x02,
  kNeverWritten = 0x04,
  kReports = 0x08,
  kFilled = 0x10
};

}  // namespace qt7::option_bit
