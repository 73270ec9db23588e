// Single step: the execution stops before chosen commands, which the operator can then run, skip,
// change, delete, or put another one in front of.
#pragma once
#include <cstdint>

#include "qt7/store/records.h"

namespace qt7 {

enum StopClass : int32_t {
  kEveryCommand = 0x1,
  kEveryBlock = 0x2,
  kMeasuringCommands = 0x4,
  kFlaggedCommands = 0x8,
  kHits = 0x10,
  kStopOnce = 0x2000000
};

struct SingleStep {
  int32_t on = 0;
  int32_t delay_s = 0;  // shows each command for this long when nothing stops
  int32_t arguments_mode =
      0;              // set by the step screens; 2: the next moves and hits are learned too
  int32_t stops = 0;  // StopClass; 0x20 to 0x100: bits 0 to 3 of the option's flags
  Co insertion;       // prepared by the step screens for choice 7
};
extern SingleStep SSM;

int InitSingleStep();
void ResetSingleStep();  // the next real part starts with fresh settings

struct StepChoice {  // of the operator at a stop
  enum Code {
    kRun = 0,
    kSkip = 1,
    kAppend = 2,
    kRelearnCleared = 3,
    kRelearnNew = 4,
    kRelearn = 5,
    kDelete = 6,
    kInsert = 7,
    kBlockCleared = 100,
    kBlockKept = 101
  };
};

enum StepResult { kRunCommand = 0, kSkipCommand = 1, kEndExecution = 2 };
// One of them, or the result that ends the execution.
int DoSingleStep(Co& co);
int DoChoice(Co& co, int choice);
// Whether the execution has ended because the operator wants to see the command's arguments. Tells
// it once.
bool take_wish_for_arguments();
// 0, or why the command can't be put into the middle of the current level's program.
int check_insertion(const Co& co);
// The new command comes before the current one, and is the current one afterwards. When it can't
// be written, text and stored program stay as they were.
int InsertNewCommand(Co& current, Co insertion);

void register_step_handlers();

}  // namespace qt7
