// The operator chooses the line at which the program goes on.
#pragma once
#include <cstdint>

namespace qt7 {

void j2l_create();
// 0 with the chosen command's position, else position stays as it is: kErrAborted, or why the
// program can't be listed.
int jump2line_entry(int64_t& position, int line);
// The answer of the jump screen with blocks: 'o' with the block's first command, or 'e' for none.
// False when the operator has thought again, and the screen stays.
bool jump2block_cmds(char tag, int64_t position);

}  // namespace qt7
