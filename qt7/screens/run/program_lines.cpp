#include "qt7/screens/run/program_lines.h"

#include <regex.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <limits>
#include <ranges>
#include <span>
#include <sstream>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/store/program/labels.h"

namespace qt7 {
namespace {

int64_t position_of(const JumpLine& line) {
  return static_cast<int64_t>(line.position_high) << 32 | static_cast<uint32_t>(line.position_low);
}

std::vector<std::string> lines_of(std::string_view text) {
  std::vector<std::string> lines;
  std::istringstream stream{std::string(text)};
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

using Lines = std::span<const std::string>;

// How many of the old lines are still there, in their order, in the first 0, 1, 2... new ones.
std::vector<int> kept_lines(const auto& old_text, const auto& new_text) {
  std::vector<int> kept(std::ranges::size(new_text) + 1);
  for (const std::string& line : old_text) {
    int diagonal = 0;
    std::size_t i = 0;
    for (const std::string& other : new_text) {
      const int above = kept[++i];
      kept[i] = line == other ? diagonal + 1 : std::max(above, kept[i - 1]);
      diagonal = above;
    }
  }
  return kept;
}

// The line, counted from 0, where the most others in front of it and behind it are kept.
int matching_line(Lines old_text, int line, Lines new_text) {
  const std::vector<int> in_front = kept_lines(old_text.first(line), new_text);
  std::vector<int> behind =
      kept_lines(old_text.subspan(line + 1) | std::views::reverse, new_text | std::views::reverse);
  std::ranges::reverse(behind);
  int best = 0, most = -1;
  for (int i = 0; i <= std::ssize(new_text); ++i) {
    const bool same = i < std::ssize(new_text) && new_text[i] == old_text[line];
    const int kept = in_front[i] + (same ? 1 + behind[i + 1] : behind[i]);
    if (kept > most) most = kept, best = i;
  }
  return best;
}

bool exists(const ProgramLines& program, int line) {
  return line >= 1 && line <= static_cast<int>(program.lines.size());
}

}  // namespace

int read_program_lines(ProgramLines& program) {
  program = {};
  std::string path, bytes;
  const int current = BuildJ2L(path);
  if (current < 0) return current;
  const int result = read_file(path, bytes);
  InitJ2L();
  if (result) return result;
  program.lines.resize(bytes.size() / sizeof(JumpLine));
  if (!program.lines.empty())
    std::memcpy(program.lines.data(), bytes.data(), program.lines.size() * sizeof(JumpLine));
  program.current = current + 1;
  return 0;
}

int JumpOffsetToLine(const ProgramLines& program, int64_t position) {
  const auto found = std::ranges::lower_bound(program.lines, position, {}, position_of);
  if (found == program.lines.end() || position_of(*found) != position) return 1;
  return static_cast<int>(found - program.lines.begin()) + 1;
}

int line_of_command(const ProgramLines& program, int command_number) {
  const int lines = static_cast<int>(program.lines.size());
  int line = 1;
  for (int command = 1; command < command_number && line < lines;)
    if (++line; JumpLineToOffset(program, line) != JumpLineToOffset(program, line - 1)) ++command;
  return line;
}

int64_t JumpLineToOffset(const ProgramLines& program, int line) {
  return exists(program, line) ? position_of(program.lines[line - 1]) : 0;
}

bool may_start_at(const ProgramLines& program, int line) {
  return exists(program, line) && program.lines[line - 1].may_start;
}

std::string shown_line(const ProgramLines& program, int line) {
  char number[16] = "      ";
  if (may_start_at(program, line)) std::snprintf(number, sizeof number, "%4d  ", line);
  return number + program.lines[line - 1].text.str();
}

std::string whole_line(const ProgramLines& program, int line) {
  if (!exists(program, line)) return {};
  const std::string text = program.lines[line - 1].text.str();
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

int line_after_edit(std::string_view before, std::string_view after, int line) {
  const std::vector<std::string> old_text = lines_of(before), new_text = lines_of(after);
  const int old_lines = std::ssize(old_text), new_lines = std::ssize(new_text);
  const int same_start = std::ranges::mismatch(old_text, new_text).in1 - old_text.begin();
  if (line <= same_start) return line;
  const int shorter = std::min(old_lines, new_lines);
  int same_end = 0;
  while (same_end < shorter && old_text.end()[-1 - same_end] == new_text.end()[-1 - same_end])
    ++same_end;
  if (line > old_lines - same_end) return line + new_lines - old_lines;
  // The text has changed in front of the line and behind it.
  const int end = std::max(same_start, new_lines - same_end);
  const Lines old_middle = Lines(old_text).subspan(same_start, old_lines - same_end - same_start);
  const Lines new_middle = Lines(new_text).subspan(same_start, end - same_start);
  const int found = matching_line(old_middle, line - 1 - same_start, new_middle);
  return std::min(same_start + found + 1, new_lines);
}

bool is_kept_by_edit(std::string_view before, std::string_view after, int line, int new_line) {
  const std::vector<std::string> old_text = lines_of(before), new_text = lines_of(after);
  if (line < 1 || line > std::ssize(old_text) || new_line < 1 || new_line > std::ssize(new_text))
    return false;
  const std::string& text = new_text[new_line - 1];
  return text == old_text[line - 1] || !std::ranges::count(old_text, text);
}

int GetLabelExpr(std::string_view pattern, int64_t start, int64_t& position) {
  const std::string element(pattern.substr(0, pattern.find('.')));
  lprintf(trace::kLearn, "GetLabelExpr: Label = %s; Start = %lld\n", element.c_str(),
          static_cast<long long>(start));
  regex_t expression;
  if (regcomp(&expression, element.c_str(), REG_NOSUB)) return -1;
  std::vector<ListItem> labels;
  const int listed = ListLabelsRTL(std::numeric_limits<int>::max(), labels);
  int64_t first = -1, next = -1;
  for (const ListItem& label : labels) {
    if (regexec(&expression, label.name.c_str(), 0, nullptr, 0)) continue;
    if (first < 0 || label.key < first) first = label.key;
    if (label.key > start && (next < 0 || label.key < next)) next = label.key;
  }
  regfree(&expression);
  position = next >= 0 ? next : first;
  if (listed < 0) return listed;
  return position < 0 ? kErrNoLabel : 0;
}

}  // namespace qt7
