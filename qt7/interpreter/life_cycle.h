// Start, reset and end of the interpreter and of a program's run-time data.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

int reset_all();
int init_system();
int reset_tree();
int purge_files(bool for_good);

void CloseThings();
int OpenFeature();
int ResetFeatureFile();
void CleanUp();
void ResetCV();
void Tracer(const char* name);

// The command that the argument check saw last while learning.
int GetLearnCo(Co& co);
int GetLearnCoCheckArguments(Co& co);

}  // namespace qt7
