// The messages between the measuring program, the controller link process and the reader of the
// controller's line.
#pragma once
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

enum ControllerParty : int32_t { kMeasuringProgram = 1, kLinkProcess = 2, kPortReader = 3 };

struct CtlMsg {
  int32_t queue = -1;  // the queue's id, which isn't sent
  int32_t type = 0;    // the receiver
  int32_t code = 0;    // for a line of the controller its length
  int32_t sender = 0;
  FixedText<196> text;

  // Answers with values carry a record in place of the text.
  template <typename Record>
  Record get() const {
    static_assert(sizeof(Record) <= sizeof text && std::is_trivially_copyable_v<Record>);
    Record record;
    std::memcpy(static_cast<void*>(&record), &text, sizeof record);
    return record;
  }
  template <typename Record>
  void set(const Record& record) {
    static_assert(sizeof(Record) <= sizeof text && std::is_trivially_copyable_v<Record>);
    std::memcpy(static_cast<void*>(&text), &record, sizeof record);
  }
};

// A position, a hit, a button: where the probe stood.
struct PositionRecord {
  double xyz[3] = {};
  double ijk[3] = {};
  double table_angle = 0;
  double wrist[2] = {};
};
static_assert(sizeof(PositionRecord) == 72);

// The controller link has given up on an error.
struct ServoErrorRecord {
  int32_t line = -1;  // program line of the command that the machine was at; -1 not known
  FixedText<192> text;
};
static_assert(sizeof(ServoErrorRecord) == 196);

// What the measuring program asks of the link process.
enum ControlCode : int32_t {
  kEndLink = -99,
  kPauseAndAbort = -95,
  kResetHits = -93,
  kProgramActive = -92,
  kProgramIdle = -91,
  kContinueMachine = -90,
  kPauseMachine = -89,
  kWayIsFree = -86,  // from where the operator has driven the probe
  kReadConstants = -88,
  kAskFlyCapability = -87,
  kPurgeLink = -77,
};

// What the link process answers and reports.
enum LinkAnswer : int32_t {
  kAnswerReady = 0,
  kAnswerPosition = 1,  // PositionRecord, as with 5, 6 and 10
  kAnswerSeated = 2,
  kAnswerUnseated = 3,
  kAnswerMoveEnded = 4,
  kAnswerHit = 5,
  kAnswerPrintButton = 6,
  kAnswerInputs = 7,
  kAnswerOutputs = 8,
  kAnswerDoneButton = 10,
  kAnswerConstants = 13,
  kAnswerPurged = -77,
  kAnswerFlyCapable = -96,
  kAnswerNotFlyCapable = -97,
  kAnswerEnded = -99,
  kAnswerServoError = -128,  // ServoErrorRecord
};

// Sends without waiting; when that fails, once more after a second. 0, else -1 and errno.
[[nodiscard]] int PutMsg(const CtlMsg& message);
// The next message to a receiver, waiting unless flags has IPC_NOWAIT. Its size, or -1 and errno.
int GetMsg(CtlMsg& message, int receiver, int flags);

}  // namespace qt7
