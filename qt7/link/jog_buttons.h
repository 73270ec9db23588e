// What the link process reports while somebody works with the jog box.
#pragma once

namespace qt7 {

enum JogButtons : unsigned {
  kManualValues = 0x1,
  kHitsOn = 0x2,
  kHitsOff = 0x4,
  kPrintsOn = 0x8,
  kPrintsOff = 0x10,
  kDoneOn = 0x20,
  kDoneOff = 0x40,
  kScanStart = 0x80,
  kScanStop = 0x100,
};
[[nodiscard]] int DoJogButtons(unsigned buttons);

}  // namespace qt7
