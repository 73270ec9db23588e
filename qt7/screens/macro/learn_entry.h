// Where learning begins.
#pragma once

namespace qt7 {

// The macro language and its screens join the program, before it starts.
void register_macro_screens();

// Keeps the part's text as ".000", begins an empty program and runs the learn macro. When the text
// can't be kept, the operator is told and the program is idle again.
void learn_entry();
void show_learning_hint();

}  // namespace qt7
