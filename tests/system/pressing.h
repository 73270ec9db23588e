// Buttons of a program that may still be busy.
#pragma once
#include <chrono>
#include <functional>

#include "sim/operator/hands.h"
#include "tests/system/running_system.h"

namespace qt7::test {

// Clicks are refused while the program is busy; but one too many may undo the first.
inline void press_until_seen(
    sim::Hands& hands, const char* button, const char* part, bool seen = true,
    const std::function<void()>& meanwhile = [] {}) {
  using Clock = std::chrono::steady_clock;
  Clock::time_point again;
  EXPECT_TRUE(wait_for([&] {
    if (hands.sees(part) == seen) return true;
    meanwhile();
    if (Clock::now() >= again && hands.press(button))
      again = Clock::now() + std::chrono::seconds(3);
    return false;
  })) << part;
}

}  // namespace qt7::test
