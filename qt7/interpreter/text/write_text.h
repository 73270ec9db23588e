// A stored program is written back as text.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// A command's line with the text block that follows it, line ends included.
[[nodiscard]] int command_text(const Co& co, std::string& text);

bool is_end_command(int32_t code);  // of a part program or of a called one
std::string_view end_line();        // for the kind of program that the current level has

// The current level's program. kErrRead for one that is damaged or half built.
[[nodiscard]] int program_as_text(std::string& text);

// Replaces the text at path by the current level's program; empty: the program's own text.
// ".writeend." writes that too and adds the end line when there is none. A program without commands
// leaves its text alone.
int BuildAscii(std::string_view path = {});

// Adds a whole file to the text at path; empty: the program's own text.
int AppendAscii(std::string_view path, std::string_view source);

}  // namespace qt7
