// The execution pass: runs one command, or the stored program from its read position on.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// flags are those of the request. With kWholeProgram co receives the command that failed.
int execpass(Co& co, int flags);
int ExecComm(Co& co, int flags);

bool ends_program(const Co& co);
// Why there is no further command: 0 for a program that may end like this, else an error.
int end_of_commands();

int InitExecPass();  // once, until FreeExecPass
void FreeExecPass();
int InitStdFeatures();

int NotErrors(int code);     // 0 for kPassEnds
int JustWarnings(int code);  // 0 for warnings
// Takes a command that failed while it was learned out of the program again.
void CheckForDelete(int flags, int result, Co& co);

// The last command that measures until DONE/, for what repeats or extends the last feature.
Co& LastCo();
bool last_feature_began_at(int64_t position);  // of the current level
bool open_feature_began_here();  // with LastCo, in the program that runs on the current level
bool machine_has_begun_open_feature();
// The operator's pause leads elsewhere: what is being measured or made stays undone.
void note_interrupted();
// The last automatic element learned; code 0 when there is none.
const Co& AutoFeatCo();
// Off: the history doesn't follow the running commands.
bool& HistUpdateOneLine();
// After a measuring command has started; 350 ms unless a program without a machine sets it to 0.
int& done_pause_ms();

}  // namespace qt7
