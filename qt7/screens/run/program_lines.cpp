#include "qt7/screens/run/program_lines.h"

#include <regex.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <limits>
#include <sstream>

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
  const auto first_change = std::ranges::mismatch(old_text, new_text).in1;
  if (line <= first_change - old_text.begin()) return line;
  const int shorter = std::min(old_lines, new_lines);
  int same_end = 0;
  while (same_end < shorter && old_text.end()[-1 - same_end] == new_text.end()[-1 - same_end])
    ++same_end;
  return line > old_lines - same_end ? line + new_lines - old_lines : std::min(line, new_lines);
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
