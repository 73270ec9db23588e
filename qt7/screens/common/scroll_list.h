// A list with a scroll bar of its own, of which only the rows in view are loaded.
#pragma once
#include <functional>
#include <string>

#include "qt7/gui/toolkit/motif/toolkit.h"
#include "qt7/screens/lists/scroll_window.h"

namespace qt7 {

class ScrollList {  // rows count from 1
 public:
  std::function<std::string(int row)> row_text;
  std::function<void(int row, bool twice)> clicked;

  // The list stays where it is from then on: its widgets call it.
  void create(Widget list, Widget bar, int rows);

  void show(int total);     // from the top, with nothing selected; 0 empties it
  void set_value(int row);  // selects the row, and moves the window as the bar would
  void select(int row);     // moves the window only when the row is out of view

 private:
  int slider_size() const;
  int last_bar_value() const;
  void scroll_to(int value);
  void display(int moved);

  Widget list_ = nullptr, bar_ = nullptr;
  ScrollWindow window_;
  int selected_ = 0;
};

}  // namespace qt7
