// The question before learned commands are thrown away. When the machine's state has changed since
// the first of them, it offers to put the old one back, with or without moving.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/learn/command_buffer.h"

namespace qt7 {

enum StateMode { kAskWhenSaved = 0, kAlwaysAsk = 1, kAskWhenChanged = 2, kNeverAsk = 3 };
enum StateButton { kStateEscape = 1, kStateWithoutMoves = 2, kStateOk = 4 };

struct StatePart {
  std::string text;       // what is about to happen
  int mark = kMarkFirst;  // where the commands that go begin
  // Gets "no" (go on), "xeq" (go on, after the machine has moved back) or "esc". When the state
  // can't be put back, the macro frame ends with that error instead.
  std::function<void(std::string_view answer)> callback;
  StateMode mode = kAlwaysAsk;
  int flags = kStateEscape | kStateWithoutMoves | kStateOk;
};

void state_entry(const StatePart&);  // returns at once

}  // namespace qt7
