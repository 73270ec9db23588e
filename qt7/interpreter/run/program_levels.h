// Program levels from the interpreter's side: subroutines start, end and are learned.
#pragma once
#include "qt7/store/program/program_set.h"
#include "qt7/store/records.h"

namespace qt7 {

enum CloseSubFlag { kDropLevelText = 0, kGiveUpLearned = kRemoveLearned, kWriteLevelText = 4 };

// What the start and the end command of every called program do.
int start_called_program(Co& start);
int end_called_program(Co& end);

// Closes the current level with its loops and error handlers. kPassEnds when the level below is
// being learned.
int CloseSub(int flags);
// Prepares the current level for further learned commands.
int LearnSubContinued();
// Opens the program that a subroutine call, scan profile or alignment command names, to append to
// it. with_diameter: a scan profile gets its probe diameter line.
int OpenExistingSub(Co& co, bool with_diameter);
// After the fatal error -139: saves everything being written and closes the levels. 1 for that
// error.
int RecoverFromFatalError(int error);

// A scan profile was opened for appending without its diameter line.
bool& CreateACTInLearn();

void register_level_handlers();

}  // namespace qt7
