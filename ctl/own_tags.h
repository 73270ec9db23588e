// The tags of the own protocol that CommandTag doesn't name. A reply has its command's tag.
#pragma once
#include "qt7/ipc/messages/command_tags.h"

namespace qt7::ctl {

enum OwnTag : int {
  kPrintButtonTag = 0,
  kUnansweredTag = 2,
  kIgnoreErrorsTag = 3,
  kHeedErrorsTag = 6,
  kVersionTag = 11,
  kFirstCheckTag = 20,
  kSecondCheckTag = 21,
  kArcTag = 34,
  kRetractTag = 37,

  // From here on: commands of the link process.
  kLinkTag = 96,
  kRetractChecked = 98,
  kManualCleared = 99,
  kFirstGroupTag = 100,
  kDisplayGroupTag = 103,
  kLastGroupTag = 104,
  kMoveAgain = 105,
  kRetracted = 106,
  kPurged = 107,
  kRecover = 112,
};
// Servo errors of the link process itself.
inline constexpr int kServoChoke = 75, kStillDeflected = 265;

inline constexpr int kOwnSlot = 0x4B;  // in the number of every command of the link process

constexpr bool is_move(int tag) { return tag >= kMove && tag <= kMoveAll; }

// A touch, or what the measuring program waits for: answered in turn by every controller.
constexpr bool is_awaited(int tag) {
  return tag == kProbe || tag == kAwaitEndOfMove || tag == kReadPosition ||
         tag == kCheckCollision || tag == kReadOutputs || tag == kReadInputs ||
         tag == kReadTablePosition;
}

}  // namespace qt7::ctl
