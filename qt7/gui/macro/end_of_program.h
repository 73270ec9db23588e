// The operator ends the part program that he has learned.
#pragma once

namespace qt7 {

// With the end command in the command buffer: the text is written and the program goes idle. 1, or
// an error; then the end is taken back and learning goes on.
int arg_eop();

}  // namespace qt7
