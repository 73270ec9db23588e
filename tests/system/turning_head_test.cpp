// A motorised wrist: it turns only where it was sent, and a run turns it where the operator did.
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

class TurningHead : public LearnSitting {
 protected:
  void SetUp() override { set_setting(setting::kMotorWrist, 1); }
};

// Else it would turn at the last touched point, in the part.
TEST_F(TurningHead, ARunTurnsWristAndTableWhereTheOperatorDid) {
  set_setting(setting::kRotaryTable, 1);
  learn_at_machine("plane 0 0 0  0 0 1\ntable 200 300 0\n");
  learn("MOVE/PROBE; 100, 100, 100");
  learn("QUALIFY/DIAMETER; DOWN, 4");
  learn("MOVE/WRIST; 15, 30");
  jog("200 200 150");
  learn("MOVE/WRIST; 30, 30");
  learn("MOVE/WRIST; 45, 30");
  jog("200 250 150");
  learn("MOVE/WRIST; 45, 30");
  learn("MOVE/TABLE; SHORTEST, 20");
  jog("300 250 150");
  choose(kTips, "MEAS_TIP", "aOK");
  await("inputscreen");
  press("aOK");
  await_sight("aOK", false);
  has_keyboard = false;
  EXPECT_THAT(
      end_learning(),
      testing::HasSubstr(
          "MOVE/PROBE; 100, 100, 100\n"
          "QUALIFY/DIAMETER; DOWN, 4\nMOVE/WRIST; 15, 30\n"
          "MOVE/PROBE; 200, 200, 150\nMOVE/WRIST; 30, 30\nMOVE/WRIST; 45, 30\nMOVE/WRIST; 45, 30\n"
          "MOVE/PROBE; 200, 250, 150\nMOVE/TABLE; SHORTEST, 20\n"
          "MOVE/PROBE; 300, 250, 150\nQUALIFY/TIP; DOWN\nENDOF"));
}

// Else the second part of a batch would wait for somebody to agree.
TEST_F(TurningHead, AProgramThatTurnsTheTableItselfIsNotAskedHowItStands) {
  set_setting(setting::kRotaryTable, 1);
  start_with_part("plane 0 0 0  0 0 1\ntable 200 300 0\n");
  const std::string up = "MOVE/PROBE; 100, 100, 100\n", half = "MOVE/TABLE; SHORTEST, 180\n";
  for (int part = 0; part < 2; ++part) {
    execute(up + "MOVE/TABLE; SHORTEST, 0\n" + up + half);
    EXPECT_EQ(next_state(), kIsIdle);
  }
  const std::string point = "P = GEOM/POINT;\nMEASURE/; 50, 50, 2, 0, 0, -1\nDONE/;\n";
  const std::pair<std::string, const char*> others[] = {
      {up + "MOVE/TABLE; BY_ANGLE, 90\n", "The table is turned: 180"},
      {up + point + half, "The table is turned: 270"}};
  for (const auto& [program, asked] : others) {
    execute(program);
    EXPECT_THAT(question("PauseScreen"), testing::HasSubstr(asked));
    picture("turned-table");
    press("xpauseOK");
    EXPECT_EQ(next_state(), kIsIdle);
  }
}

// At 0, too: what lies between may have turned them back.
TEST_F(TurningHead, AJumpOverATurnTellsHowTableAndHeadStand) {
  set_setting(setting::kRotaryTable, 1);
  start_with_part("plane 0 0 0  0 0 1\ntable 200 300 0\n");
  execute(
      "HERE = MOVE/PROBE; 100, 100, 100\nMOVE/TABLE; SHORTEST, 90\nMOVE/TABLE; SHORTEST, 0\n"
      "V=NOSUCH+1\n");
  EXPECT_LT(next_state(), 0);
  answer("ErrorRecScreen", "xerrJUMP2LINE");
  EXPECT_EQ(next_state(), kHasContinued);
  question("jump2line_entry");
  hands.type("xjumpSEARCHTEXT", "HERE"), press("xjumpSEARCH"), press("xjumpOK");
  EXPECT_THAT(question("msge_manage"),
              testing::ContainsRegex("as they are now:\nTable 0[.0]*\nHead A 0[.0]*  B 0[.0]*\n"));
  picture("jump-over-turn");
}

// Where the feature had begun nobody has seen it turn.
TEST_F(TurningHead, BehindAFeatureThatWasStoppedARunTurnsTheWristWhereItStood) {
  learn_at_machine(kPlate, {"--real-speed"});
  learn("MOVE/PROBE; 100, 100, 100");
  key_in("A = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20");
  await("exec_manage"), press("autoEXEC");
  await("wait_manage"), strike("autoESC", "Escape");
  await("arg_popup"), press("argESC");
  await("keyboard");
  learn("MOVE/WRIST; 15, 30");
  EXPECT_THAT(end_learning(),
              testing::ContainsRegex("100, 100, 100\nMOVE/PROBE; [^\n]*\nMOVE/WRIST; 15, 30\n"));
}

// The ball would count as the settings have it in every run, too.
TEST_F(TurningHead, WhoMeasuresWithoutATipIsToldOnceWhichBallCounts) {
  measures_without_tip = false;
  write_macro("LEARN.MAC", "");
  learn_at_machine();
  key_in("P = GEOM/POINT;");
  EXPECT_THAT(await("msge_manage"), testing::HasSubstr("the ball counts as\n4.000 mm"));
  picture("no-tip");
  press("msgeESC");
  await("keyboard");
  key_in("P = GEOM/POINT;");
  await("msge_manage");
  press("msgeOK");
  await("keyboard");
  for (const char* line : {"MEASURE/; 10, 10, 0, 0, 0, -1", "DONE/;", "Q = GEOM/POINT;"})
    learn(line);
}

// Its offset is that of the angles at which it was qualified.
TEST_F(TurningHead, WhoTurnsTheWristIsToldToSelectTheTipOfItsAngles) {
  write_macro("LEARN.MAC",
              "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/SETUP; 25, 0, 0, 0\n"
              "MOVE/WRIST; 0, 0\n"
              "DOWN = QUALIFY/NEW_TIP; , OUTER, 3, 4, 300,50,50, 25, 0,0,1, 0, 90\nDONE/;\n");
  learn_at_machine("reference 300 50 50 12.5\nplane 0 0 0  0 0 1\n");
  learn("P = GEOM/POINT;");
  learn("MOVE/WRIST; 15, 30");
  key_in("Q = GEOM/POINT;");
  EXPECT_THAT(await("msge_manage"), testing::ContainsRegex("DOWN\n.* 15, 30"));
  picture("turned-wrist");
  press("msgeESC");
}

// Until then the ball counts as the settings have it.
TEST_F(TurningHead, RecalledTipsAskForTheOneToMeasureWith) {
  write_macro("LEARN.MAC",
              "QUALIFY/DIAMETER; DOWN, 3.96\nQUALIFY/SAVE; STAR\nQUALIFY/RESET; YES\n");
  measures_without_tip = false;
  learn_at_machine();
  learn("QUALIFY/RECALL; STAR");
  key_in("P = GEOM/POINT;");
  EXPECT_THAT(await("msge_manage"), testing::HasSubstr("No tip is selected"));
  press("msgeESC");
  has_keyboard = false;
  choose(kTips, "TIP_RECALL", "aOK");
  await("inputscreen");
  picture("recall");
  press("aOK");
  await("inputscreen");
  picture("select");
  press("aOK");
  await_sight("aOK", false);
  choose(kTips, "TIP_SAVE", "aOK");
  await("inputscreen");
  picture("save");
  press("aOK");
  EXPECT_THAT(await("Prte_manage"), testing::HasSubstr("File STAR exists already"));
  press("prterrOK");
  await_sight("prterrOK", false);
  // The next run may find the head turned otherwise.
  EXPECT_THAT(end_learning(), testing::HasSubstr("QUALIFY/RECALL; STAR\nMOVE/PROBE; 100, 100, 200\n"
                                                 "QUALIFY/TIP; DOWN\nQUALIFY/SAVE; STAR\nENDOF"));
}

// The other tip's ball, or the turned one, is elsewhere.
TEST_F(TurningHead, WhoHasLookedAtAResultBeforeATurnIsAskedAboutTheDistanceItself) {
  start_with_part(kPlate);
  execute(
      "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 100, 100, 100\n"
      "B = DEFINE/CIRCLE; 50, 40, 0, 0, 0, 1, 20, INNER\nREPORT/FEATURE; B, D, , SCREEN\n"
      "MOVE/WRIST; 15, 30\nMOVE/RELATIVE; 0, 0, 30\n");
  question("PPVScreen");
  at_machine("jog 150 150 120\n");
  press("xresOK");
  for (const char* asked : {"room to turn the wrist", "move the probe by\n0.000 0.000 30.000?"}) {
    EXPECT_THAT(question("PauseScreen"), testing::HasSubstr(asked));
    press("xpauseOK");
  }
  EXPECT_EQ(next_state(), kIsIdle);
}

// Wherever the last run has left the probe.
TEST_F(TurningHead, AProgramThatBeginsWithATurnAsksOnceScreenshot) {
  start_with_part(kPlate);
  for (int part = 0; part < 2; ++part) {
    execute("MOVE/WRIST; 15, 30\nMOVE/PROBE; 100, 100, 100\nMOVE/WRIST; 0, 0\n");
    if (part == 0) {
      EXPECT_THAT(question("PauseScreen"), testing::HasSubstr("room to turn the wrist"));
      picture("first-turn");
      press("xpauseOK");
    }
    EXPECT_EQ(next_state(), kIsIdle);
  }
}

}  // namespace
}  // namespace qt7::test
