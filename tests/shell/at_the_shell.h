// An installed tree, and a window in which time passes at once and the test is the operator.
#pragma once
#include <gmock/gmock.h>

#include <deque>

#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"
#include "sim/runners/simulated_board.h"
#include "tests/support/vocabulary.h"

namespace qt7::qyd {

struct TestWindow : ShellWindow {
  bool ShowError(std::string_view text, bool) override {
    shown += std::string(text) + "\n";
    if (answers.empty()) return true;
    const bool answer = answers.front();
    answers.pop_front();
    return answer;
  }
  void PutButtonMessage(std::string_view) override {}
  void RemoveButtonMessage() override {}
  void DisplayHIP(std::string_view) override { homing = true; }
  void RemoveHIP() override { homing = cancelled = false; }
  bool homing_cancelled() override { return cancelled; }
  bool ending() override { return false; }
  double now_s() override { return now += look_s; }
  void pass_time() override {
    if ((now += 0.02) > 1000) throw std::runtime_error("a wait doesn't end");
    for (const auto& step : each_turn) step();
  }

  std::string shown;
  std::deque<bool> answers;  // after them always OK
  std::vector<std::function<void()>> each_turn;
  bool homing = false, cancelled = false;
  double now = 0, look_s = 0;  // the latter passes with each look at the clock
};

struct BreakingBoard : sim::SimulatedBoard {
  bool read(uint8_t& byte) override { return address_ != broken && SimulatedBoard::read(byte); }
  int broken = 0;  // the address that can't be read
};

inline TestWindow window;
inline BreakingBoard board;

class AtTheShell : public testing::Test {
 protected:
  AtTheShell() {
    test::copy_settings(tree);
    for (const char* built : {"station/u", "vocabulary/u/qt7/database", "vocabulary/u/qt7/shell"})
      std::filesystem::copy(
          test::build_path(built), tree(std::strstr(built, "/u")),
          std::filesystem::copy_options::recursive | std::filesystem::copy_options::skip_existing);
    window = {};
    board = {};
    state() = {};
    InitOpMode();
  }

  void set(int item, int32_t value) {
    SettingsFile settings;
    ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
    settings.conf[item].set(value);
    ASSERT_TRUE(settings.WriteSysConfigFile(kVarel));
    InitOpMode();
  }
  static auto has_text(int n) { return testing::HasSubstr(GetLabText(n)); }

  test::PrivateTree tree;
};

}  // namespace qt7::qyd
