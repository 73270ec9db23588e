// Records of the system's binary files in readable form, on standard output, with lengths in
// millimetres and inches.
#pragma once
#include <span>

namespace qt7 {

// Shows nothing for a kind whose records have no readable form. record is as long as the kind's.
void dump_record(int kind, std::span<const char> record);

void DumpJ2L();
void dosizes();

}  // namespace qt7
