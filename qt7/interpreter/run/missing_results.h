// What an error has kept a program from measuring, and what becomes of the commands that need it.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// The feature, scan or stored hits that the command was to bring.
void note_missing_result(const Co& co);
// Likewise for the commands up to the label, or to the end of the loop when the label is its
// variable, or else to the program's end.
void note_missing_results_up_to(std::string_view label);
void note_missing_results_of_level();

// For a command that names a feature which is missing. checked: the result of its argument check.
struct NeedsMissing {
  bool has_no_result = false;  // what is made of the feature is missing too
  int checked = 0;
};
NeedsMissing check_for_missing(Co& co, int checked);

}  // namespace qt7
