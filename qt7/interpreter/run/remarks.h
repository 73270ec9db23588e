// Remarks in the run's text: what of a stored program has no effect at this station, or another one
// than its line says, and slips in it.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// The same remark is made once in a run. `values` are lines of their own.
void remark_on(const Co& co, int text_number, std::string_view values = "");

// What there is to say about the program's text comes before all others, in each run.
void set_remarks_on_text(std::string remarks);

void forget_remarks();      // before a run's settings are made
void show_first_remarks();  // when its program begins

}  // namespace qt7
