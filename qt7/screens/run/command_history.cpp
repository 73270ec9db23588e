#include "qt7/screens/run/command_history.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "qt7/interpreter/text/text_line.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

// Text blocks make the lines of a program more than its commands.
struct TextBlocks {
  std::string program;
  int32_t compiled = 0;                             // when
  int64_t commands = -1, texts = 0;                 // sizes, which an edit changes
  std::vector<std::pair<int64_t, int>> more_lines;  // behind a position, all in all
} blocks;

// Each running command asks: its program is read once.
int line_of(const Co& co) {
  const FileData& level = current_program();
  const int64_t commands = section_end(level, kCommandSection),
                texts = section_end(level, kTextSection);
  if (texts == level.start[kTextSection]) return co.Lineno;
  const std::string& program = level.base_path;
  if (blocks.program != program || blocks.compiled != level.head.time ||
      blocks.commands != commands || blocks.texts != texts) {
    blocks = {program, level.head.time, commands, texts, {}};
    int64_t back = 0;
    if (RewindCoRTL(back)) return co.Lineno;
    int more = 0;
    for (Co next; ReadCoRTL(next);)
      if (const int lines = lines_of(next) - 1)
        blocks.more_lines.emplace_back(next.CommOffset, more += lines);
    if (SetPosRTL(kCommandSection, back)) return co.Lineno;
  }
  const auto next = std::ranges::lower_bound(blocks.more_lines, co.CommOffset, {},
                                             &std::pair<int64_t, int>::first);
  return co.Lineno + (next == blocks.more_lines.begin() ? 0 : std::prev(next)->second);
}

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
  Co& shown = history.command[history.end];
  shown = co;
  shown.Lineno = line_of(co);
  if (history.watcher) history.watcher(shown);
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
