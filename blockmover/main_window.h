// The window of blockmover, and what its buttons do.
#pragma once
#include <string>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7::blockmover {

void block_create(Widget main_form);
// Shows the part, or without a name the list of parts. False when it can't be opened.
[[nodiscard]] bool block_init(const std::string& part);
// Closes the parts that are still open, each with its question.
void block_close_all();

// The callbacks of the interface files, with a command's text.
void BlockCmds(Widget, void* text, void* reason);
void BlockPartCmds(Widget, void* text, void* reason);

}  // namespace qt7::blockmover
