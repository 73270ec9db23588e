// What is read from the machine, two metres away: where the probe is, and how many hits there are.
#pragma once
#include <array>
#include <chrono>

#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/toolkit/motif/toolkit.h"
#include "qt7/screens/display/position_text.h"

namespace qt7 {

class PositionReadout {
 public:
  void attach(Widget form);  // its children are the labels for X, Y, Z, A, B and W
  // The position read last, as far as the level hasn't shown it. False while nobody can see it.
  bool show(CounterLevel& level);

 private:
  Widget form_ = nullptr;
  std::array<Widget, kPositionLabels> labels_ = {};
  std::chrono::steady_clock::time_point next_;
};

void show_hit_count(Widget label, int hits);

}  // namespace qt7
