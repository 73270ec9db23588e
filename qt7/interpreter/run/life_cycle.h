// Start, reset and end of the interpreter and of a program's run-time data.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// Hands the interpreter's commands to the dispatch table and its services to the folders below.
// Every program that runs part programs calls it once, first.
void connect_interpreter();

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

// What folders above have to do when a run or a program begins or ends. Steps run in the order in
// which they were added; the first error ends the request.
enum class LifeCycle {
  kRunStarts,      // before each run, at the main program
  kProgramStarts,  // the data of the last program are gone
  kProgramCloses,
  kEnds  // once, when the process ends
};
void add_life_cycle_step(LifeCycle when, int (*step)());

// The command that the argument check saw last while learning.
int GetLearnCo(Co& co);
int GetLearnCoCheckArguments(Co& co);

}  // namespace qt7
