// A list with scroll bars that keeps its place and size whatever it holds.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "qyd/windows/widgets.h"

namespace qt7::qyd {

class ListBox {
 public:
  void make(Widget parent, const char* name, Rectangle place);
  void on_marking(std::function<void()> action);
  void on_double_click(std::function<void()> action);  // or Return; that row is marked then

  // Where only one row can be marked, the first is.
  void FillListWidget(const std::vector<std::string>& rows, bool several);
  void DeselectList();
  void show(bool seen);

  std::vector<int> QT7ListGetSelectedPos() const;  // from 0, in order; none before `make`
  Widget widget() const { return list_; }

 private:
  Widget box_ = nullptr, list_ = nullptr;
};

}  // namespace qt7::qyd
