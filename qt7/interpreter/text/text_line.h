// Where a stored command stands in its program's text.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

int lines_of(const Co& command);  // with its text block
// From 1, as an editor counts: a command's own number leaves out the text blocks above it. The
// current program stays where it is.
int line_in_text(const Co& command);
// The command that the line belongs to, else the program's last one. False: the program is empty.
bool command_at_line(int line, Co& command);

}  // namespace qt7
