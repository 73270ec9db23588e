#include "qt7/foundation/wait/wait_loop.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/program.h"
#include "qt7/foundation/wait/wait_rest.h"
#include "qt7/foundation/wait/wait_server.h"

namespace qt7 {
namespace {

constexpr int kMostLevels = 40, kNoLevel = kMostLevels + 1;

struct Level {
  int result = kNoEvent;
  bool ends = false;
};
struct Levels {
  Level level[kMostLevels + 1];  // 0: outside any loop
  int current = 0;
  int aborted_above = kNoLevel;
};
Levels levels;

bool is_aborted() { return levels.current > levels.aborted_above; }

}  // namespace

int WaitLoop(const char* name, bool polling) {
  if (levels.current == kMostLevels) {
    mp(5, "Assertion Fail: file=%s, line=%d", "x_wait", 105);
    the_program().main_exit(-1);
  }
  Level& below = levels.level[levels.current];
  Level& level = levels.level[++levels.current];
  level = {polling ? below.result : kNoEvent, false};
  if (polling)
    below.result = kNoEvent;
  else
    mp(3, "WaitLoop: [%d] %s\n", levels.current, name);
  for (int quiet_turns = 0; !level.ends && !is_aborted();) {
    if (quiet_turns > 0) rest_after(quiet_turns);
    quiet_turns = the_wait_server().serve_once(level.result, polling) ? 0 : quiet_turns + 1;
  }
  const int result = is_aborted() ? kErrAborted : level.result;
  if (!polling && debugqt7 <= 1) mp(1, "WaitLoop: [%d] %s, rc=%d\n", levels.current, name, result);
  --levels.current;
  return result;
}

int WaitSet(const char* name, int result, bool ends) {
  Level& level = levels.level[levels.current];
  if (ends)
    end_wait(levels.current, name, result);
  else if (!level.ends)
    level.result = result;
  return result;
}

int WaitGet() {
  // Between its waits, aborted work stands at the level below them.
  return levels.current >= levels.aborted_above ? kErrAborted : levels.level[levels.current].result;
}

bool wait_has_ended() { return levels.level[levels.current].ends; }

int wait_level() { return levels.current; }

void end_wait(int level, const char* name, int result) {
  if (result) mp(3, "WaitSet: [%d] %s, %d, %d\n", level, name, result, 1);
  levels.level[level] = {result, level > 0};
}

AbortableWork::AbortableWork() : level_(levels.current) {}

AbortableWork::~AbortableWork() {
  if (levels.aborted_above >= level_) levels.aborted_above = kNoLevel;
}

void AbortableWork::abort() { levels.aborted_above = level_; }

}  // namespace qt7
