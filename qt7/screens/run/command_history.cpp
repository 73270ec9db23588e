#include "qt7/screens/run/command_history.h"

#include <array>
#include <cstdio>
#include <utility>

#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

struct History {
  std::array<Co, kHistoryCommands> command;
  int end = 0;  // the newest
  std::function<void(const Co&)> watcher;
} history;

}  // namespace

bool CanHistoryBeUpdated() {
  return program_kind(current_program().head.type) != kToolChangeProgram;
}

void HistUpdateUI(const Co& co) {
  if (co.Lineno == 0 || !CanHistoryBeUpdated()) return;
  history.end = (history.end + 1) % kHistoryCommands;
  history.command[history.end] = co;
  if (history.watcher) history.watcher(co);
}

void forget_history() {
  history.command = {};
  history.end = 0;
}

const Co* history_command(int slot) {
  const Co& co = history.command[(history.end + 1 + slot) % kHistoryCommands];
  return co.Lineno ? &co : nullptr;
}

std::string history_line(const Co& co) {
  char number[16] = "    ";
  if (cv()->LearnMode & kExecuteMode) std::snprintf(number, sizeof number, "%3d ", co.Lineno);
  std::string line;
  BuildFullCmdNoPad(co, line);
  return number + line;
}

void watch_history(std::function<void(const Co&)> watcher) { history.watcher = std::move(watcher); }

}  // namespace qt7
