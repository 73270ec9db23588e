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
};
extern ArgumentRequest AR;

// The word's first letter says what happens: "ok" accepts the record, "manage" shows it, "error"
// shows it with its errors. 1, or an error that the caller shows; then no screen is up for it.
int arg_entry(pcd& record, ArgumentOrigin where, std::string_view word);
int arg_ok();
// The command is done: its macro goes on, or its level ends and it is written. 0 or an error.
int arg_dobuf();

}  // namespace qt7
