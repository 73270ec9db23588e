// Ctrl-C, or a terminal that is closed, ends a run at once, and lets the link processes hold the
// machine. What the program has written still reaches its files.
#pragma once

namespace qt7 {

void keep_output_when_interrupted();

}  // namespace qt7
