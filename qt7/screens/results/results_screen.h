// The results screen ("PRINT PREVIEW"): a feature's values, and where and how it is reported.
#pragma once
#include <cstdint>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

// The record names the feature in its first argument, and lives until the screen is answered. OK
// learns the report's commands and lets the macro go on, or ends the level of a single command.
int res_entry(pcd& record);   // both of the following: 1 the screen is up, or an error
int res_before(pcd& record);  // fills the screen: 0, or an error
int res_after();              // shows it: 1

void register_results_screen();
void res_create();  // at the start, with its popups

}  // namespace qt7
