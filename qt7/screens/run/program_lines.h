// The program's text as the jump screen lists it, and the way from its lines to its commands.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/interpreter/text/jump_list.h"

namespace qt7 {

// Lines count from 1.
struct ProgramLines {
  std::vector<JumpLine> lines;
  int current = 1;  // the last line at which the stopped program can go on
};
[[nodiscard]] int read_program_lines(ProgramLines& program);

int JumpOffsetToLine(const ProgramLines& program, int64_t position);  // 1: no command stands there
// Commands are numbered without the lines of their text blocks, which the list has too.
int line_of_command(const ProgramLines& program, int command_number);
int64_t JumpLineToOffset(const ProgramLines& program, int line);
bool may_start_at(const ProgramLines& program, int line);
std::string shown_line(const ProgramLines& program, int line);  // as a row of the list
std::string whole_line(const ProgramLines& program, int line);  // without its indentation

// Where a line stands after the text around it was edited; for a changed one, what took its place.
int line_after_edit(std::string_view before, std::string_view after, int line);
// Whether it is still that command there, perhaps with other values, and not one that came after.
bool is_kept_by_edit(std::string_view before, std::string_view after, int line, int new_line);

// The next label behind the position that matches the pattern, else the first in the program. 0,
// -1 for a bad pattern, or kErrNoLabel.
int GetLabelExpr(std::string_view pattern, int64_t start, int64_t& position);

}  // namespace qt7
