// The words with which macros say what a list shall offer.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

int NameToRecallType(std::string_view name);  // the kind of list; -1 for an unknown word
// Appends the kind as one character. 0 or kErrNoSuchList.
[[nodiscard]] int parse_recallType(std::string_view name, std::string& types);

}  // namespace qt7
