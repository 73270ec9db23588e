#include "qt7/link/wait_loop.h"

#include <chrono>
#include <thread>

#include "qt7/foundation/log.h"
#include "qt7/foundation/upcalls.h"
#include "qt7/link/events.h"

namespace qt7 {
namespace {

constexpr int kMostLevels = 40;

struct Level {
  int result = kNoEvent;
  bool ends = false;
};
struct Levels {
  Level level[kMostLevels + 1];  // 0: outside any loop
  int current = 0;
};
Levels levels;

// Whether the display had something.
bool serve_once(bool polling) {
  if (upcalls().ServeDisplay()) return true;
  const Level& level = levels.level[levels.current];
  CheckForMsgEv(level.result, polling);
  if (polling || !level.ends) upcalls().ServeIdleTurn(polling);
  return false;
}

// A program that nobody has used for a moment looks less often, and leaves the processor alone.
std::chrono::milliseconds pause_after(int quiet_turns) {
  constexpr int kManyTurns = 300;
  return std::chrono::milliseconds(quiet_turns < kManyTurns ? 1 : 10);
}

}  // namespace

int WaitLoop(const char* name, bool polling) {
  if (levels.current == kMostLevels) {
    mp(5, "Assertion Fail: file=%s, line=%d", "x_wait", 105);
    upcalls().main_exit(-1);
  }
  Level& below = levels.level[levels.current];
  Level& level = levels.level[++levels.current];
  level = {polling ? below.result : kNoEvent, false};
  if (polling)
    below.result = kNoEvent;
  else
    mp(3, "WaitLoop: [%d] %s\n", levels.current, name);
  int quiet_turns = 0;
  for (bool first = true; !level.ends; first = false) {
    if (!first || !polling) std::this_thread::sleep_for(pause_after(quiet_turns));
    quiet_turns = serve_once(polling) ? 0 : quiet_turns + 1;
  }
  const int result = level.result;
  if (!polling && debugqt7 <= 1) mp(1, "WaitLoop: [%d] %s, rc=%d\n", levels.current, name, result);
  --levels.current;
  return result;
}

int WaitSet(const char* name, int result, bool ends) {
  if (result && ends) mp(3, "WaitSet: [%d] %s, %d, %d\n", levels.current, name, result, ends);
  levels.level[levels.current] = {result, ends};
  return result;
}

int WaitGet() { return levels.level[levels.current].result; }

}  // namespace qt7
