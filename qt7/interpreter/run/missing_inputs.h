// Commands that need what an error has kept the program from measuring.
#pragma once

namespace qt7 {

struct Co;

// checked: the result of its argument check.
struct NeedsMissing {
  bool has_no_result = false;  // what is made of the feature is missing too
  int checked = 0;
};
NeedsMissing check_for_missing(Co& co, int checked);

}  // namespace qt7
