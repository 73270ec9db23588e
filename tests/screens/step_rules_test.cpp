// The step switch, what the step and append screens offer, and the rows of a scroll list.
#include "qt7/screens/run/step_rules.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/screens/lists/scroll_window.h"
#include "qt7/screens/run/recovery.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/store/program/half_built.h"
#include "tests/interpreter/requests.h"

namespace qt7::test {
namespace {

using StepRules = Requests;

TEST(StepSwitch, TurnsSteppingOffOnlyAtAStop) {
  const struct {
    int on, stops, how;
    bool at_stop;
    int then_on, then_stops;
  } cases[] = {
      {0, 0, kStepSwitch, false, 1, kEveryBlock | kStopOnce},
      {1, kHits, kStepSwitch, false, 1, kHits | kStopOnce},
      {1, kHits | kStopOnce, kStepSwitch, true, 0, kHits},
      {0, kHits, kStepSwitch, true, 1, kHits},
      {1, kStopOnce, kRearmStop, false, 1, kEveryBlock | kStopOnce},
      {0, kHits | kStopOnce, kRearmStop, false, 0, kHits},
      {1, 0, 4, false, 1, 0},
  };
  for (const auto& c : cases) {
    SSM.on = c.on, SSM.stops = c.stops;
    switch_stepping(c.how, c.at_stop);
    EXPECT_EQ(SSM.on, c.then_on) << &c - cases;
    EXPECT_EQ(SSM.stops, c.then_stops) << &c - cases;
  }
  SSM = {};
}

TEST_F(StepRules, OnlyWholeCommandsAreOfferedAndCheckingStoresNothing) {
  ASSERT_EQ(compile("A = 1\n"), 0);
  const std::string texts = tree.read(kText + std::string(".T"));
  EXPECT_EQ(step_insert_list().size(), 3);
  std::string path;
  ASSERT_EQ(f_MakeName("_stepinsert", kMiscFile, path), 0);
  EXPECT_EQ(path, "/u/qt7/usr_data/misc/estepinsert");
  std::filesystem::create_directories(tree(path).parent_path());
  tree.write(path, "! ours\n\nNOSUCH/THING;\nTEXT/REMARK;{\nPROGRAM/PAUSE; \"Clamp\"\r\n? kept\n" +
                       std::string(200, ' ') + "B = 2\nC = 3");
  EXPECT_THAT(step_insert_list(), testing::ElementsAre("PROGRAM/PAUSE; \"Clamp\"", "C = 3"));
  EXPECT_EQ(check_step_insertion("TEXT/REMARK;{"), kErrSyntax);
  EXPECT_EQ(check_step_insertion("SUBROUTINE/END;"), kErrNoSubroutine);
  EXPECT_EQ(tree.read(kText + std::string(".T")), texts);
  EXPECT_EQ(line(1, "D = 4"), 0);  // no text block is open
}

TEST_F(StepRules, ChangesAreOfferedOnlyWhereTheyCanBeKept) {
  ASSERT_EQ(compile("A = 1\n", kAppendMode), 0);
  const auto offers = [](const char* text) {
    EXPECT_EQ(line(1, text), 0);
    const StepOffers o = step_offers(gm->co);
    return std::string(o.append ? "a" : "") + (o.change ? "c" : "") + (o.modify ? "m" : "");
  };
  EXPECT_EQ(offers("PROGRAM/DELAY; 1"), "acm");
  EXPECT_EQ(offers("B = 2"), "ac");
  EXPECT_EQ(offers("LOOP/END;"), "ac");
  XdvPassthru = kExecuteProgram;
  EXPECT_EQ(offers("PROGRAM/DELAY; 1"), "");
  XdvPassthru = 0;

  EXPECT_EQ(usable_append_buttons(kAbortBit), kRecoveryHelp | kAppendContinue);
  ASSERT_EQ(mark_half_built(true), 0);
  EXPECT_EQ(usable_append_buttons(kEditProgram), kRecoveryHelp | kRecoveryEditText);
  const int32_t type = std::exchange(current_program().head.type, kSubroutine << 16 | kInLibrary);
  EXPECT_EQ(offers("PROGRAM/DELAY; 1"), "a");
  EXPECT_EQ(usable_append_buttons(kEditProgram), kRecoveryHelp);
  current_program().head.type = type;
}

TEST(ScrollWindow, MovesByAsMuchAsItsValue) {
  ScrollWindow window{.rows = 16, .total = 100};
  std::string shown;
  for (const int value : {50, 51, 95, 94, 1, 500}) {
    window.move_to(value);
    shown += std::to_string(window.begin) + "-" + std::to_string(window.end()) + " ";
  }
  EXPECT_EQ(shown, "50-65 51-66 85-100 84-99 1-16 85-100 ");
  window = {.rows = 16, .total = 5};
  EXPECT_EQ(window.move_to(5), 0);
  EXPECT_EQ(window.end(), 5);
}

}  // namespace
}  // namespace qt7::test
