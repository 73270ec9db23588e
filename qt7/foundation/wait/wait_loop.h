// Waiting in levels: each wait of a screen, a command or a request serves windows, messages and
// keys until something ends its level with a result.
#pragma once
#include "qt7/foundation/error_codes.h"

namespace qt7 {

// polling: looks once, and takes over a result left for the level below.
int WaitLoop(const char* name, bool polling);
// Of the innermost level. Once it has been ended, only another end changes its result.
int WaitSet(const char* name, int result, bool ends);
int WaitGet();
bool wait_has_ended();

int wait_level();  // how many waits are open
// Ends that wait, also while a deeper one is served.
void end_wait(int level, const char* name, int result);

// Work that waits again and again, and that can be called off as a whole: from then on each of its
// waits ends with kErrAborted, however deep it is and whenever it begins.
class AbortableWork {
 public:
  AbortableWork();
  ~AbortableWork();
  AbortableWork(const AbortableWork&) = delete;
  void abort();

 private:
  int level_;
};

}  // namespace qt7
