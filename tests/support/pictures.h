// Pictures of screens for people to look at. tests/screenshots.sh runs all tests with "Screenshot"
// in their names once for each size of screen; otherwise no picture is taken.
#pragma once
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>

namespace qt7::test {

// Of the display. A test whose own process has the window says how its events are served.
inline void picture(
    const std::string& name, const std::function<void()>& serve = [] {}) {
  if (!std::getenv("QT7_PICTURES")) return;
  for (int turn = 0; turn < 30; ++turn) {  // nothing tells when all is drawn
    serve();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  const std::string command =
      "import -window root \"$QT7_PICTURES/" + name + "-${QT7_SCREEN%x*}.png\"";
  EXPECT_EQ(std::system(command.c_str()), 0);
}

}  // namespace qt7::test
