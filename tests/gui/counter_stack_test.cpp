#include "qt7/gui/frame/counter_stack.h"

#include <gtest/gtest.h>

#include <deque>
#include <vector>

#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/link/controller.h"
#include "qt7/link/machine_controller.h"
#include "tests/support/fakes.h"
#include "tests/support/forwarding_controller.h"

namespace qt7 {
namespace {

class FakeController : public ForwardingController {
 public:
  int FpxValTalk(ControllerCode code) override { return requests.push_back(code), answer; }
  int GetNewCounter(double out[9]) override {
    std::fill_n(out, 9, 1.5);
    if (events.empty()) return kNewPosition;
    const int event = events.front();
    events.pop_front();
    return event;
  }
  int CheckCtllinkError() override { return 0; }

  std::vector<int> requests;
  std::deque<int> events;
  int answer = 0;
};

std::string seen;
template <char name, bool takes>
int handler(int event, CounterLevel&) {
  seen += name + std::to_string(event) + " ";
  return takes;
}

class CounterStack : public testing::Test {
 protected:
  CounterStack() {
    fakes().controller = &controller;
    int32_t subscription;
    CT_hook(QT_STARTUP, 0, subscription);
    seen.clear();
  }
  ~CounterStack() override { fakes().controller = nullptr; }
  FakeController controller;
};

TEST_F(CounterStack, EventsGoToTheBaseAndThenFromTheTopDown) {
  index_counter(0, handler<'0', false>, 0, kMeasuringOff, "base");
  push_counter(handler<'1', true>, 0, kMeasuringOff, "one");
  push_counter(handler<'2', false>, 0, kMeasuringOff, "two");
  controller.events = {kNewHit};
  EXPECT_EQ(CheckForCounterEv(), kNewHit);
  EXPECT_EQ(seen, "05 25 15 ");
  seen.clear();
  controller.events = {kNewHit};
  EXPECT_EQ(CheckForNEWCOUNTEv(), kNewHit);  // while a command runs: positions only
  EXPECT_EQ(seen, "");
}

TEST_F(CounterStack, ADoneResponseComesFirstUnlessTheMachineMoves) {
  push_counter(handler<'1', true>, 0, kMeasuringOn, "one");
  controller.events = {kPrintButton};
  counter_doneresp();
  set_machine_moves(true);
  CheckForCounterEv();
  set_machine_moves(false);
  CheckForCounterEv();
  EXPECT_EQ(seen, "16 110 ");
  set_counter(handler<'1', true>, 0, kCountersOff, "one");
  controller.events = {kNewHit};
  EXPECT_EQ(CheckForCounterEv(), 0);
  EXPECT_EQ(controller.events.size(), 1u);  // it waits in the controller link
}

TEST_F(CounterStack, AJogKeyAnswersNoQuestionThatItsHandCannotHaveSeen) {
  push_counter(handler<'1', true>, 0, kMeasuringOn, "one");
  question_came_up();
  controller.events = {kDoneButton, kPrintButton, kNewHit, kDoneButton};  // the touch was for it
  while (!controller.events.empty()) CheckForCounterEv();
  EXPECT_EQ(seen, "15 110 ");
}

TEST_F(CounterStack, OldEventsAreDroppedButNoHitsThatAScreenCounts) {
  for (const auto& [mode, left] : {std::pair{kMeasuringOff, 0u}, {kMeasuringOn, 2u}}) {
    set_counter(handler<'1', true>, 0, mode, "one");
    controller.events = {kNewHit, kDoneButton};
    DumpCounterEv();
    EXPECT_EQ(controller.events.size(), left);
  }
}

TEST_F(CounterStack, AFullStackAndARefusingControllerChangeNothing) {
  while (counter_level() < kCounterLevels - 1)
    ASSERT_EQ(push_counter(handler<'1', true>, 0, kMeasuringOff, "filler"), 0);
  controller.requests.clear();
  EXPECT_EQ(push_counter(handler<'2', true>, 0, kMeasuringOn, "too many"), -280);
  EXPECT_TRUE(controller.requests.empty());
  expose_counter(handler<'2', true>);  // not there: all go
  EXPECT_EQ(counter_level(), 0);
  EXPECT_EQ(pop_counter(nullptr), -281);
  controller.answer = -128;
  EXPECT_EQ(push_counter(handler<'2', true>, 0, kMeasuringOn, "refused"), -128);
  EXPECT_EQ(counter_level(), 0);
}

TEST_F(CounterStack, TheLevelBelowGetsItsModeAndItsDisplayBack) {
  push_counter(handler<'1', true>, 0, kMeasuringOn, "a name of more than fifteen");
  push_counter(handler<'2', true>, 0, kMeasuringOff, "two");
  controller.requests.clear();
  EXPECT_EQ(pop_counter(handler<'1', true>), 0);  // not on top
  EXPECT_EQ(counter_level(), 2);
  EXPECT_EQ(pop_counter(handler<'2', true>), 0);
  EXPECT_EQ(controller.requests, (std::vector<int>{CCENABLEDONE, CCONMEAS}));
}

}  // namespace
}  // namespace qt7
