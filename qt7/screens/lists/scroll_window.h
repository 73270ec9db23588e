// Which rows of a long list are in view. The window moves by as much as the value does, until it
// meets an end.
#pragma once
#include <algorithm>

namespace qt7 {

struct ScrollWindow {  // rows count from 1
  int rows = 1, total = 0;
  int value = 1, begin = 1;

  int end() const { return std::min(begin + rows - 1, total); }
  bool shows(int row) const { return row >= begin && row <= end(); }

  // By how many rows the window has moved.
  int move_to(int new_value) {
    new_value = std::clamp(new_value, 1, std::max(total, 1));
    const int before = begin;
    begin = std::clamp(begin + new_value - value, 1, std::max(total - rows + 1, 1));
    value = new_value;
    return begin - before;
  }
};

}  // namespace qt7
