// Which files part programs need: themselves, the programs that they call, the libraries that they
// open and the data files that their commands name.
#pragma once
#include <set>
#include <string>

namespace qt7 {

// Adds the paths of those that exist, and prints what stands in the way. Nothing is written outside
// a scratch folder, so the part may be running meanwhile.
void list_part_files(const std::string& part, std::set<std::string>& paths);

}  // namespace qt7
