// The popup in which the operator picks a name from a list.
#pragma once
#include <functional>
#include <string_view>

#include "qt7/screens/lists/name_lists.h"

namespace qt7 {

// Answers how many names there are; RecallListType then says what is told about them.
using RecallFill = std::function<int(NameList&)>;
// "ok" with the name, "esc", or "ERROR" after the operator was told that the list is empty.
using RecallAnswer = std::function<void(std::string_view answer, std::string_view name)>;

void recall_create();
// Returns at once: 1, or 0 while the screen is at work for somebody else.
int recall_entry(std::string_view prompt, std::string_view proposed, const RecallFill&,
                 RecallAnswer);

}  // namespace qt7
