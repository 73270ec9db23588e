// The one entry of the interpreter: GuiInter, a request code and the request record.
#pragma once
#include <cstdint>
#include <string>

#include "qt7/store/program/view_blocks.h"
#include "qt7/store/records.h"

namespace qt7 {

struct RequestRecord {
  int16_t result = 0;  // command number of the line's or the failing command; -1 for texts
  std::string line;    // the line to parse; afterwards the one that failed
  Co co;
  ViewBlock block;  // the program screens' view block
};
extern RequestRecord* const gm;

enum RequestFlag {
  kParseLine = 0x1,
  kExecute = 0x2,
  kCallHandler = 0x4,
  kUseController = 0x8,
  kWriteCommand = 0x10,
  kKeepPointBuffer = 0x20,
  kBuildViewBlocks = 0x40,
  kWholeProgram = 0x8000,
  kAfterEdit =
      0x20000,  // a line with surplus arguments is an error, though it may never be reached
};

enum RequestCode {
  EXECPRE = 0x8006,     // run the stored program from gm's record on
  EXECPREDCC = 0x800E,  // the same with the controller
  PREPROCLLF = 0x8011,  // program text into the stored program
  PREPROCBLK = 0x8051,  // the same with view blocks
  PREPROCEDITED = PREPROCBLK | kAfterEdit,
  RESETALL = 0x10003,
  INITSYS = 0x10004,
  CLEANUP = 0x10005,
  RESETTREE = 0x10008,
  PURGEFILES = 0x1000A,
  FLUSHFILES = 0x1000B,
  EXECSKIPDCC = 0x1000C,
  EXECONEDCC = 0x1000D,
};

// 0, -2 for a line that awaits further lines, or an error, whose text is in the error history.
// Requests nest: a screen that a handler waits for may parse lines.
[[nodiscard]] int GuiInter(int code, RequestRecord& request = *gm);

// For the end of the process, which no result can stop: a failure only goes to the log.
void last_request(int code);

extern int GuiInterFlag;  // code of the request that runs, 0 when none does
extern int MainRetVal;    // result of the request that runs or ended last
// Bits of the option word that shall stay set when the running requests end.
void OrInXdvNameHold(int32_t bits);

}  // namespace qt7
