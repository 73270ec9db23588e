// Every option of the older language beside what says the same today.
#pragma once
#include <string>
#include <vector>

namespace qt7::test {

enum Likeness {
  kSameCommands,  // the handlers get the same records, and the same comes of it
  kSameResult,    // the feature F, what is printed, and the settings
};

struct Twins {
  std::string older, native;
  std::string before = "", after = "";  // for both
  Likeness likeness = kSameCommands;
};
std::vector<Twins> twins();

}  // namespace qt7::test
