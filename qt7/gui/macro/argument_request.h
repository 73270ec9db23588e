// A learn record on its way into the program: shown on the argument screen or accepted at once,
// run, kept, and handed to the screen with which it goes on.
#pragma once
#include <string_view>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

enum ArgumentOrigin { ARG_PALETTE = 1, ARG_AUTO, ARG_KEYIN, ARG_EXECUTE, ARG_MACRO };

struct ArgumentRequest {
  pcd* record = nullptr;
  ArgumentOrigin where = ARG_PALETTE;
  bool valid = false;  // the screen's fields stand for the record, and are read at OK
  char reply = 'X';    // for a run, see Xarg_down
};
extern ArgumentRequest AR;

// The word's first letter says what happens: "ok" accepts the record, "manage" shows it, "error"
// shows it with its errors. 1, or an error that the caller shows; then no screen is up for it.
int arg_entry(pcd& record, ArgumentOrigin where, std::string_view word);
int arg_ok();
bool moves_at_ok(const pcd& record);  // the machine then starts without a further question
// Shows the record again with its errors. 1, or an error when no screen can show it.
int arg_err();
// A new record with its defaults, at a level of its own, as the palette asks for it. As arg_entry.
int open_arguments(int command, int32_t option, std::string_view word);
void arg_repeat();
// The next request of a run, when it lacks only what can be measured, goes on without the screen.
void arg_SkipArgScreen(const char* caller);
// Ends the request of a run. 'X': the run executes the corrected command; 'O': it has been executed
// and is skipped; 'E': it was escaped.
void Xarg_down(char reply);
void Xarg_close();  // the run was stopped before there was an answer
// The command is done: its macro goes on, or its level ends and it is written. 0 or an error.
int arg_dobuf();

}  // namespace qt7
