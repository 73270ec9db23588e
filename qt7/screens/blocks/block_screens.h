// The three block screens of the measuring program: editor, view and jump.
#pragma once

namespace qt7 {

void register_block_screens();  // before the program starts

// The tag's first letter chooses: 'e' the editor, which waits and gives 0, or kErrAborted when it
// was left without a change; 'j' the jump screen, else the view, which both give 1 at once. An
// error when the screen can't open.
int block_entry(const char* tag, const char* caller);

}  // namespace qt7
