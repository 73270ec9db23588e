// Start, reset and end of the interpreter and of a program's run-time data.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// Hands the interpreter's commands to the dispatch table, and shows its state in the reserved
// variables. Every program that runs part programs calls it once, first.
void register_interpreter_handlers();

// The requests of the same names, without their error handling.
int reset_all();
int init_system();
int reset_tree();
int close_programs(bool delete_program);

void CloseThings();
int OpenFeature();
int ResetFeatureFile();
void CleanUp();
void ResetCV();

// The command that the argument check saw last while learning.
int GetLearnCo(Co& co);
int GetLearnCoCheckArguments(Co& co);

}  // namespace qt7
