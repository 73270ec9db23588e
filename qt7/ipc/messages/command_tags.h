// What a controller command line is about, as its ring slot says: which answer the link process is
// to expect, or which of its reports an empty line switches.
#pragma once
#include <cstdint>

namespace qt7 {

enum CommandTag : int32_t {
  kReportPosition = 1,
  kAwaitEndOfMove = 4,
  kReadPosition = 5,
  kSwitchHitsOn = 7,
  kCheckCollision = 8,
  kReadOutputs = 9,
  kReadInputs = 10,
  kSwitchDoneOn = 12,
  kSwitchPrintsOff = 13,
  kSwitchPrintsOn = 14,
  kSwitchScanningHitsOn = 15,
  kRelaysOff = 16,
  kRelaysOn = 17,
  kSwitchScanOn = 18,
  kSwitchScanOff = 19,
  kReadTablePosition = 22,
  kTableWasTurned = 25,
  kSwitchHitsOff = 26,
  kSwitchDoneOff = 27,
  kWristOn = 28,
  kVolcompOff = 29,
  kWristOff = 30,
  kMove = 32,
  kProbe = 33,
  kMoveCentre = 34,
  kTurnWrist = 36,
  kMoveWithoutRetract = 37,  // the first one after a touch that left its retract out
  kTurnTable = 38,
  kMoveAll = 39,
  kFlyOn = 48,
  kFlyOff = 49,
  kScan = 64,
  kControlB = 80,
  kControlC = 81,
  kSetting = 95,  // every other line
};

}  // namespace qt7
