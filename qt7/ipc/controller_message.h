// The messages between the measuring program, the controller link process and the reader of the
// controller's line.
#pragma once
#include <cstdint>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

enum ControllerParty : int32_t { kMeasuringProgram = 1, kLinkProcess = 2, kPortReader = 3 };

struct CtlMsg {
  int32_t queue = -1;  // the queue's id, which isn't sent
  int32_t type = 0;    // the receiver
  int32_t code = 0;    // for a line of the controller its length
  int32_t sender = 0;
  FixedText<196> text;
};

// Sends without waiting; when that fails, once more after a second. 0, else -1 and errno.
[[nodiscard]] int PutMsg(const CtlMsg& message);
// The next message to a receiver, waiting unless flags has IPC_NOWAIT. Its size, or -1 and errno.
int GetMsg(CtlMsg& message, int receiver, int flags);

}  // namespace qt7
