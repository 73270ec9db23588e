// What is inserted in the middle of a program ends where the operator has the probe, and from there
// a run goes straight to the next line.
#pragma once
#include <string>

namespace qt7 {

// Learns the way there, and asks about the rest. kErrAborted: the insertion goes on. program_ends:
// with it.
[[nodiscard]] int learn_end_of_insertion(bool program_ends);

// Lines for the program's end, which waits meanwhile: the way on which the operator has left it.
std::string way_from_end_of_program();

}  // namespace qt7
