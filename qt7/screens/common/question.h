// What the screens share that wait for the operator: buttons that act one at a time and only during
// the wait, the jog box's keys, and the wait itself.
#pragma once
#include <cstdint>
#include <functional>
#include <string_view>

#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/toolkit/motif/button_group.h"

namespace qt7 {

class Question {
 public:
  using Action = std::function<void()>;
  explicit Question(const char* name, CounterMode mode = kMeasuringOff)
      : name_(name), mode_(mode) {}

  // What runs the action, under the busy cursor, when the bit's button may act.
  Action command(uint32_t bit, const char* name, Action action);
  Action help(uint32_t bit, const char* name, const char* topic);

  // `show` brings the screen up, or answers why it can't. Gives the answer, or the error that ended
  // the wait without one. text: what is asked, for the journal.
  int ask(std::string_view text, const std::function<int()>& show);
  void answer(int result);

  ButtonGroup buttons = {.sensitive = 0};
  Action print_key, done_key;  // of the jog box
  // All other events of the controller. Without it positions are passed on, and the rest is taken.
  CounterHandler other_event = nullptr;

 private:
  static int take_event(int event, CounterLevel& level);

  const char* name_;
  CounterMode mode_;
  int wait_level_ = 0;  // 0: nobody waits for an answer
};

}  // namespace qt7
