#include "qt7/screens/run/command_history.h"

#include <algorithm>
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

struct Entry {
  Co co;
  std::string error;
};

struct History {
  std::vector<Entry> entries;  // the newest at the end
  std::function<void()> watcher;
} history;

// A failed command would be gone before anybody looks. Half of the room is left to the others.
void make_room() {
  if (history.entries.size() < kHistoryCommands) return;
  const auto failed = [](const Entry& entry) { return !entry.error.empty(); };
  const bool many = std::ranges::count_if(history.entries, failed) > kHistoryCommands / 2;
  history.entries.erase(many ? history.entries.begin()
                             : std::ranges::find_if_not(history.entries, failed));
}

const Entry* entry_in(int slot) {
  const int index = slot - kHistoryCommands + static_cast<int>(history.entries.size());
  return index < 0 ? nullptr : &history.entries[index];
}

void has_changed() {
  if (history.watcher) history.watcher();
}

}  // namespace

bool CanHistoryBeUpdated() {
  return program_kind(current_program().head.type) != kToolChangeProgram;
}

void HistUpdateUI(const Co& co) {
  if (co.Lineno == 0 || !CanHistoryBeUpdated()) return;
  make_room();
  history.entries.push_back({co, {}});
  history.entries.back().co.Lineno = line_of(co);
  has_changed();
}

void HistoryError(std::string_view error) {
  if (history.entries.empty() || !CanHistoryBeUpdated()) return;
  history.entries.back().error = error;
  has_changed();
}

void forget_history() { history.entries.clear(); }

const Co* history_command(int slot) {
  const Entry* entry = entry_in(slot);
  return entry ? &entry->co : nullptr;
}

std::string history_line(int slot) {
  const Entry* entry = entry_in(slot);
  if (!entry) return " ";
  char number[16] = "    ";
  if (cv()->LearnMode & kExecuteMode)
    std::snprintf(number, sizeof number, "%3d ", entry->co.Lineno);
  std::string line;
  BuildFullCmdNoPad(entry->co, line);
  return number + line;
}

std::string history_error(int slot) {
  constexpr std::size_t kLongest = 48;
  const Entry* entry = entry_in(slot);
  std::string left = entry ? entry->error : "", lines;
  while (left.size() > kLongest) {
    const std::size_t blank = left.rfind(' ', kLongest);
    const std::size_t end = blank == left.npos ? kLongest : blank;
    lines += left.substr(0, end) + '\n';
    left.erase(0, end + (blank != left.npos));
  }
  return lines + left;
}

void watch_history(std::function<void()> watcher) { history.watcher = std::move(watcher); }

}  // namespace qt7
