// Presses of the mouse in another program's windows.
#pragma once
#include <memory>

namespace qt7::test {

class Mouse {
 public:
  Mouse();
  ~Mouse();
  void click(int x, int y);  // at a place of the screen

 private:
  struct Connection;
  std::unique_ptr<Connection> connection_;
};

}  // namespace qt7::test
