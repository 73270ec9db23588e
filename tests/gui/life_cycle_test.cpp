#include "qt7/gui/frame/life_cycle.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qt7/gui/frame/frame_hooks.h"
#include "qt7/gui/frame/macro_error.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

using Calls = std::vector<std::string>;

class LifeCycle : public testing::Test {
 protected:
  LifeCycle() { reset_life_cycle(); }
  ~LifeCycle() override {
    QT_abort(0);
    fakes() = {};
    reset_life_cycle();
  }
  // Notes what the module gets from now on; answers as the test says.
  void watch(const char* row, int32_t commands, int answer = 0) {
    set_hook(row, [=, this](int32_t command, int result, int32_t& subscription) {
      if (command == QT_STARTUP) subscription = commands;
      calls.push_back(std::string(row) + " " + std::to_string(command));
      return answer && command != QT_STARTUP ? answer : result;
    });
  }
  Calls calls;
};

TEST_F(LifeCycle, ModulesAreCalledInOrderForWhatTheySubscribedTo) {
  watch("merr_hook", QT_INIT | QT_NEW);
  watch("var_hook", QT_INIT);
  watch("CT_hook", QT_NEW);
  EXPECT_EQ(QT_startup(0), 0);
  EXPECT_EQ(calls, (Calls{"var_hook 1", "CT_hook 1", "merr_hook 1"}));
  calls.clear();
  EXPECT_EQ(QT_init(0), 0);
  EXPECT_EQ(QT_new({}, false), 0);
  EXPECT_EQ(calls, (Calls{"var_hook 2", "merr_hook 2", "CT_hook 8", "merr_hook 8"}));
}

TEST_F(LifeCycle, ACallbackRunsOnceBehindTheModules) {
  watch("merr_hook", QT_FLUSH);
  QT_startup(0);
  calls.clear();
  add_hook_callback(QT_FLUSH, "once", [&](int32_t, int result) {
    calls.push_back("once");
    return result;
  });
  QT_flush(0);
  QT_flush(0);
  EXPECT_EQ(calls, (Calls{"merr_hook 512", "once", "merr_hook 512"}));
}

TEST_F(LifeCycle, FatalResultsEndTheProgram) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  set_hook("merr_hook", merr_hook);
  watch("var_hook", QT_DEL, -139);
  watch("sys_hook", QT_NEW, -30);
  QT_startup(0);
  EXPECT_EQ(QT_new({}, false), -30);  // only fatal while the start-up macro runs
  EXPECT_EXIT(QT_del(0), testing::ExitedWithCode(0), "QT7: exit -139");
  EXPECT_EXIT(QT_session(-5), testing::ExitedWithCode(0), "QT7: exit -5");
  set_fatal_mask(QT_NEW);
  EXPECT_EXIT(QT_new({}, false), testing::ExitedWithCode(0), "QT7: exit -30");
  reset_life_cycle();
}

TEST_F(LifeCycle, AFatalResultOfTheEndDoesNotStartItAgain) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  set_hook("merr_hook", merr_hook);
  watch("sys_hook", QT_EXIT, -200);
  QT_startup(0);
  EXPECT_EXIT(main_exit(-2), testing::ExitedWithCode(0),
              testing::AllOf(testing::HasSubstr("QT7: exit -200"),
                             testing::Not(testing::HasSubstr("main_fatal"))));
}

TEST_F(LifeCycle, ClearingAnswersWhetherTheOperatorMeantIt) {
  for (const auto& [result, answer] : {std::pair{0, 1}, {-197, 1}, {-3, -3}}) {
    QT_enter({}, false);
    QT_new("INNER.MAC", true);
    EXPECT_EQ(QT_clear(result), answer);
    EXPECT_EQ(top_frame(), nullptr);
  }
}

TEST_F(LifeCycle, ARepeatedLevelStartsAgainAsItWas) {
  Calls repeated;
  fakes().run_macro = [&](const std::string& name, bool output, bool clear, bool now) {
    repeated.push_back(name + (output ? " output" : "") + (clear ? " clear" : "") +
                       (now ? " now" : ""));
    return 0;
  };
  fakes().arg_repeat = [&] { repeated.push_back("arguments"); };
  QT_enter("LOOP.MAC", true);
  set_repeat(true);
  QT_del(0);
  QT_enter({}, false);
  set_repeat(true);
  QT_del(0);
  QT_enter("ONCE.MAC", true);  // a new root forgets the wish
  QT_del(0);
  EXPECT_EQ(repeated, (Calls{"LOOP.MAC output clear", "arguments"}));
}

TEST(DeferredCalls, RunInOrderHoweverManyWaitAndFromWithinACall) {
  std::string ran;
  for (char c = 'a'; c <= 'z'; ++c)
    AddCall(c == 'y' ? "a name of more than fifteen characters" : "letter", [&ran, c] {
      ran += c;
      if (c == 'b') NextCall();  // as a call does that waits
    });
  RemoveCall("a name of more than fifteen characters");
  while (NextCall()) {
  }
  EXPECT_EQ(ran, "abcdefghijklmnopqrstuvwxz");
  AddCall("letter", [] { FAIL(); });
  RemoveCall("");
  EXPECT_TRUE(IsEmptyCall());
}

}  // namespace
}  // namespace qt7
