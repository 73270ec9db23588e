// Pass 2: one line of program text becomes a command record. Values aren't looked at here.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// 0, -2 when a text block goes on in the next lines, or an error; the record then holds what was
// understood. Texts go to the text store of the current program.
int BuildStruct(std::string_view line, Co& co);

// 0 when the line is a whole command or a comment by itself. Nothing is stored, so the record has
// no texts.
int check_line(std::string_view line, Co& co);

// Makes the record one that keeps a text: a comment, a kept line or an assignment.
int SetCoForText(Co& co, int32_t code, std::string_view text);

// The code of the command in a line, 0 when it has none. Nothing is stored.
int32_t option_of_line(std::string_view line);
// Whether the line is a command with a text block. Nothing is stored.
bool opens_text_block(std::string_view line);

// Blanks in an argument don't count, so without their comma two numbers are one. Of the first such
// argument; its text is empty when there is none.
struct JoinedNumbers {
  int slot = 0;
  std::string text;
};
JoinedNumbers joined_numbers(std::string_view line);

// A command inside a text has single quotes where a program line has double ones.
std::string as_program_line(std::string text);

}  // namespace qt7
