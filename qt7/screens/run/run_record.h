// The run of a part program in the window: what was asked for, and how far each level has come.
#pragma once
#include <array>
#include <cstdint>

#include "qt7/store/program/program_set.h"

namespace qt7 {

enum RunKind {
  kRunProgram = 1,
  kRunAndAppend = 2,
  kRunEndOfSubroutine = 4,
  kRunSubroutine = 8,
  kRunProfile = 16,
  kRunAppendedProfile = 32,
  kRunText = 64,
  kRunEditor = 128,
};

// Steps of the interpreter, made in this order: all, tree, compile, execute.
enum RunStep { kResetTree = 1, kResetAll = 2, kCompileText = 4, kExecuteProgramStep = 8 };
inline constexpr int kTextWasEdited = 16;  // beside kCompileText

// What the operator chooses after an error. The first four are also bits of a level's valid mask.
enum RecoveryAction {
  kNoAction = 0,
  kRestart = 8,
  kRetryFeature = 16,
  kJumpToLine = 32,
  kEditProgram = 64,
  kAbortBit = 128,  // of the valid mask; the action itself is kErrAborted
  kContinueLearning = 0x100000,
};
inline constexpr int kAllButRetry = kRestart | kJumpToLine | kEditProgram | kAbortBit;

struct RunRequest {
  int process = 0;  // RunStep bits still to be made
  int action = 0;   // a RecoveryAction, or the last result
  int64_t from = 0;
  bool with_controller = true;
};

struct ExecuteRun {
  int kind = 0;
  std::array<int64_t, kProgramLevels> offset{};  // where the next run begins
  std::array<int64_t, kProgramLevels> start{};   // where the next execution begins
  std::array<int, kProgramLevels> valid{};
  std::array<int, kProgramLevels> err{};
  RunRequest request;
  bool has_run = false;          // some of the program, since all was reset
  bool ran_to_end = false;       // the last time
  bool not_carried_out = false;  // the last jump or edit was given up, or its screen failed
  bool terminated = false;       // by the operator shell; the run is on its way out
};
extern ExecuteRun xq;

struct ExecuteOptions {
  bool more = false, stop = false, auto_exec_sub = false;
};
extern ExecuteOptions XQ;
int XQ_session(int rc);  // options as the settings say; gives rc back

// Flags of the current level. 2 asks, another value is stored; both give the flag.
int SetNeedPreprocess(int value);
int SetInPreprocess(int value);
int SetInExecute(int value);

void reset_run_record();

}  // namespace qt7
