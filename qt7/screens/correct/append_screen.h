// Where a run stops that leads back to learning: the operator runs, jumps, edits, or learns on.
#pragma once

namespace qt7 {

void AppendScreenCreate();
// kRestart, kJumpToLine, kEditProgram or kContinueLearning, or the error that ended the wait.
int AppendScreen();

}  // namespace qt7
