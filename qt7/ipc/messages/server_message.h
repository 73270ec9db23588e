// The messages between the message server and its clients: one record, whose data area has a layout
// for each kind of request.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "qt7/foundation/fixed_text.h"
#include "qt7/foundation/run_flags.h"

namespace qt7 {

enum ServerCode : int32_t {
  kEndAtOnce = -1,
  kOpenInstance = 1,
  kClose = 2,  // from a client: close my instance; from the server: end
  kInstanceExists = 3,
  kAttachInstance = 4,
  kStartMeasuring = 14,  // from the server: it has started or ended
  kPassThrough = 16,
  kProgramStatus = 17,
  kStartStatistics = 18,
  kCloseStatistics = 19,
  kStatisticsUp = 20,
  kStatisticsEnded = 21,
  kStatisticsCommand = 22,
  kStatisticsMessage = 23,
  kPrintAndDelete = 10,
  kPlotAndDelete = 26,
  kPrintLine = 33,
  kAskOperator = 34,  // from a client: I am the window that asks
  kFlush = 35,
  kRetry = 36,
  kGoOn = 37,
  kPrinterNames = 38,
  kEndDrivers = 39,
  kFlushStatistics = 44,
  kProcessStatistics = 45,
  kStatisticsPending = 46,
  kRegisterShell = 48,
  kCountPrinters = 49,
  kStopSystem = 2350411,
};

enum ReplyStatus : int32_t {
  kDone = 0,
  kExists = 1,
  kNotFound = 2,  // also: none free, nobody to receive it, the printer isn't open
  kNotStarted = 3,
  kUnknownCode = 4,
  kQueueFull = 6,
  kNotTheStarter = 7,
  kProgramEnded = 8,
  kServerLeaves = 99,
};

struct ServerMessage {
  int32_t unused1 = 0;
  int32_t tag = 0;        // the sender's own number
  int32_t pid = 0;        // of the sender; of the receiver when the server passes a message on
  int32_t other_pid = 0;  // of the other party
  int32_t code = 0;       // ServerCode
  int32_t status = 0;     // ReplyStatus
  int32_t unused2 = 0;
  std::array<char, 196> data = {};

  template <typename Layout>
  Layout get() const {
    static_assert(sizeof(Layout) <= sizeof data);
    Layout layout;
    std::memcpy(static_cast<void*>(&layout), data.data(), sizeof layout);
    return layout;
  }
  template <typename Layout>
  void set(const Layout& layout) {
    static_assert(sizeof(Layout) <= sizeof data);
    std::memcpy(data.data(), &layout, sizeof layout);
  }
};
static_assert(sizeof(ServerMessage) == 224 && offsetof(ServerMessage, data) == 28);

// Layouts of the data area.

// The answer to open and attach: how a process reaches the instance's segments.
struct KeySet {
  int32_t slot = 0;
  int32_t unused1 = 0;
  int32_t controller_queue_key = 0;  // 0: the instance works without a controller
  int32_t segments[4] = {};          // by InstanceSegment
  int32_t semaphores[4] = {};
  int32_t unused2[12] = {};
};
static_assert(sizeof(KeySet) == 92);

// Opening an instance, asking for one, starting a program.
struct StartData {
  int32_t system_id = 0;  // of an instance; the argument of an auxiliary program
  int32_t unused1[14] = {};
  int32_t option_word = 0;  // XdvName of the measuring program
  int32_t unused2 = 0;
  int32_t program_kind = 0;  // 1 and 2 QT7, 3 VRXQT7
};
static_assert(offsetof(StartData, option_word) == 60 && offsetof(StartData, program_kind) == 68);

enum PassThroughRequest : int32_t {
  kExecuteProgram = 0x10000,
  kPauseProgram = 0x20000,
  kContinueProgram = 0x40000,
  kTerminateProgram = 0x80000,
  kIsAtHome = 0x100000,
  kMoveHome = 0x200000,
  kGentleKill = 0x400000,
  kLearnPart = 0x800000,
};

struct PassThroughData {
  int32_t request = 0;  // PassThroughRequest
  FixedText<25> part;
  FixedText<16> file_kind;  // "llf" or "INSPECT"
  char unused[11] = {};
  int32_t process_part = 0;
};
static_assert(offsetof(PassThroughData, file_kind) == 29 &&
              offsetof(PassThroughData, process_part) == 56);

enum ProgramState : int32_t {
  kIsIdle = 20,
  kIsExecuting = 21,
  kHasPaused = 22,
  kIsLearning = 23,
  kHasContinued = 24,
};
struct StatusData {
  FixedText<80> text;
  int32_t state = 0;  // ProgramState or an error code
  int32_t error = 0;
};
static_assert(offsetof(StatusData, state) == 80);

struct PrintData {
  FixedText<80> file;  // or the line to print
  int32_t device = 0;
  int32_t delete_after = 0;
  int32_t damaged_line = 0;  // of a plot file that its driver couldn't draw
  int32_t unused = 0;
  FixedText<100> requested_file;
};
static_assert(offsetof(PrintData, requested_file) == 96 && sizeof(PrintData) == 196);

}  // namespace qt7
