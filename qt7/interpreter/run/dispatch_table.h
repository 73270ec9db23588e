// From command code to handler. Each folder hands in its rows; a code without a handler is an
// error.
#pragma once
#include <span>

#include "qt7/store/records.h"

namespace qt7 {

// 0 or a negative code; an argument's own error is also stored in its slot. done is 0 when the
// command is executed and 1 when DONE/ completes it (commands of the DONE class only).
using Handler = int (*)(Co& co, int done);

struct HandlerRow {
  int32_t code;
  Handler handler;
};

// Rows in any order. A code that has a handler already gets the new one.
void add_handlers(std::span<const HandlerRow> rows);

// Comments, kept lines, and the commands that only structure a program.
void register_text_handlers();

Handler FindFunc(const Co& co);  // null when there is none
int FuncTabSize();

}  // namespace qt7
