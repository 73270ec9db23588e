// The block editor: cuts, copies, pastes and changes the blocks of the current level's program, and
// begins insert mode. Nothing changes in the program before OK or Insert.
#pragma once
#include <string_view>

namespace qt7 {

void BK_init();
void block_edit_manage(const char* mode);  // "xeq": nothing can be learned, so there is no Insert

// 0 when the program's text is to be compiled again, kErrAborted, or why it can't be opened.
int edit_func_entry();
void editor_command(std::string_view command);

}  // namespace qt7
