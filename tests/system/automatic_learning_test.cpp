// Automatic features and moves are learned at the simulated machine, and a run asks for the
// arguments that it lacks.
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

constexpr const char* kBoredPlate = "plane 0 0 0  0 0 1\nbore 30 40 0  0 0 -1  12.51  20\n";

class AutomaticLearning : public LearnSitting {
 protected:
  void touch_bore() {
    int taken = 0;
    await("point_manage", "0 of 3");
    for (const char* direction : {"1 0 0", "0 1 0", "-1 0 0"}) {
      touch(std::string("30 40 -5  ") + direction);
      await("point_manage", std::to_string(++taken) + " of 3");
    }
  }
  // The root of a negative number is refused.
  void expect_value(const std::string& name, const std::string& value) {
    learn("CHECK = SQRT(0.002 - ABS(" + name + " - " + value + "))");
  }
};

// The last feature was a boss, and the front face was measured last.
TEST_F(AutomaticLearning, ThreeTouchesSayWhereABoreIsAndInWhichPlaneScreenshot) {
  learn_at_machine(kBoredPlate);
  key_in("C1 = GEOM/CIRCLE; ZX_PLANE, OUTER, 4, , , , 25");
  touch_bore();
  picture("automatic-points");
  press("autoOK");
  await("exec_manage", "CIRCLE INNER, D 25, at 30, 40, -5 in XY_PLANE: 4 points.");
  picture("automatic-question");
  press("autoEXEC");
  await("keyboard", "OK");
  learn("DONE/;");
  expect_value("C1.D", "25.02");
  EXPECT_THAT(end_learning(),
              HasSubstr("\nC1 = GEOM/CIRCLE; XY_PLANE, INNER, 4, 30, 40, -5, 25\n"));
}

TEST_F(AutomaticLearning, ARoundedCornerIsMeasuredOnlyWhereItWasTouchedScreenshot) {
  learn_at_machine(kBoredPlate);
  key_in("C1 = GEOM/CIRCLE; , INNER, 4");
  await("point_manage", "0 of 3");
  int taken = 0;
  for (const char* direction : {"1 0 0", "1 1 0", "0 1 0"}) {
    touch(std::string("30 40 -5  ") + direction);
    await("point_manage", std::to_string(++taken) + " of 3");
  }
  press("autoOK");
  await("msge_manage", "only a part of it");
  picture("automatic-part-touched");
  press("msgeOK");
  await("exec_manage", "4 points, from angle 0 to 90.");
  press("autoEXEC");
  await("keyboard", "OK");
  learn("DONE/;");
  EXPECT_THAT(end_learning(), ContainsRegex("INNER, 4, 30, 40, -5, 25.0[0-9]*, 0, 90\n"));
}

TEST_F(AutomaticLearning, TheEscapeKeyNeverStartsTheMachineAndStopsItScreenshot) {
  write_macro("LEARN.MAC", "#INPUT\n#ENDINPUT\nMOVE/RELATIVE; 0, 0, -7\n");
  learn_at_machine(kBoredPlate, {"--real-speed"});
  strike("aOK", "Escape");
  EXPECT_EQ(question("arg_popup"), "MOVE/RELATIVE;");
  strike("argOK", "Escape");
  await("msg_manage", "Throw away");
  picture("throw-away");
  press("msgOK");
  await_sight("argOK", false);

  const std::string circle = "C1 = GEOM/CIRCLE; , INNER, 40, 30, 40, -5, 25";
  learn("MOVE/PROBE; 30, 40, 20");
  key_in(circle);
  await("exec_manage");
  strike("autoEXEC", "Escape");
  EXPECT_NE(question("keyboard"), "OK");

  key_in("C3 = GEOM/CYLINDER; INNER, 6, 30,40,-5, 25, 30,40,-15, 0, 90");
  await("exec_manage", "from +Y towards +X");
  picture("automatic-angles");
  strike("autoEXEC", "Escape");
  EXPECT_NE(question("keyboard"), "OK");

  key_in(circle);
  await("exec_manage");
  press("autoEXEC");
  await("wait_manage");
  strike("autoESC", "Escape");
  EXPECT_THAT(await("arg_popup"), HasSubstr("(-197)"));
  press("argESC");
  await("keyboard");

  key_in("C2 = GEOM/CIRCLE; , INNER, 4, 30, 40, -5, 25");
  await("exec_manage");
  press("autoEXEC");
  await("wait_manage");
  picture("automatic-wait");
  await("keyboard", "OK");
  learn("DONE/;");
  expect_value("C2.D", "25.02");
  EXPECT_THAT(end_learning(), AllOf(Not(HasSubstr("C1")), HasSubstr("\nC2 = ")));
}

TEST_F(AutomaticLearning, MovesAndHitsAreLearnedWhereTheOperatorBringsTheProbeScreenshot) {
  learn_at_machine(kBoredPlate);
  key_in("MOVE/PROBE; 5, 6, 20");
  await("keyboard", "OK");
  key_in("MOVE/PROBE; , , 30");
  await("move_manage");
  picture("move");
  press("autoOK");
  await("keyboard", "OK");
  learn("P1 = GEOM/POINT;");
  key_in("MEASURE/;");
  await("move_manage");
  touch("5 6 10  0 0 -1");
  await("keyboard", "OK");
  learn("DONE/;");
  EXPECT_THAT(end_learning(), AllOf(HasSubstr("MOVE/PROBE; 5, 6, 30\n"),
                                    ContainsRegex("MEASURE/; 5, 6, [0-9.]+, 0, 0, -1")));
}

TEST_F(AutomaticLearning, ThePaletteLeadsToPointsAndFromThereToMeasuringByHand) {
  write_macro("QT7.MAC", "#SET %LEARN , LEARN\n#MENU_A M_TIPS\n#ITEM GEOM / ;\n#ENDMENU\n");
  write_macro("LEARN.MAC", "REPORT/GLOBAL; SCREEN, , , , D\n#SET %MENUAB , POWER\n");
  learn_at_machine(kBoredPlate);
  // Menus and double clicks follow the real pointer. The pause keeps single clicks single.
  const auto click = [this](const char* name, const std::string& how = "") {
    await_sight(name);
    output_of("xdotool search --onlyvisible --name '^" + std::string(name) +
              "$' mousemove --window %1 10 10 sleep 0.5 click " + how + " 1");
  };
  click("menu_A0");
  click("menu_APANE0");
  click("TOGGLEB_CONE");
  EXPECT_EQ(await("arg_popup"), "GEOM/CONE;");
  press("argESC");
  await_sight("argESC", false);
  click("TOGGLEB_CONE");  // it is still marked
  await("arg_popup");
  // On a busy computer the second click may come too late to be a double one.
  EXPECT_TRUE(wait_for([&] {
    if (hands.sees("TOGGLEB_CIRCLE")) click("TOGGLEB_CIRCLE", "--repeat 2 --delay 60");
    for (int looks = 0; looks < 50 && !hands.sees("autoDOARG"); ++looks)
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    return hands.sees("autoDOARG");
  }));
  await("point_manage");
  press("autoDOARG");
  await("arg_popup");
  fill("fdkeybd-0", "bore");
  fill("fdkeybd-1", "zx_plane");  // gives way to that of the touches, as with the automatic pattern
  press("argOK");
  await("point_manage");
  touch("30 40 -5  1 0 0");
  await("point_manage", "1 of 3");
  press("autoCLEAR");
  await("point_manage", "0 of 3");
  press("autoAUTOOFF");
  await_hits(0);
  touch_all({"30 40 -5  1 0 0"});
  press("MEAS_RESET"), await("msg_manage"), press("msgOK");
  await_hits(0);  // by hand, as before
  touch_all({"30 40 -5  1 0 0", "30 40 -5  0 1 0", "30 40 -5  -1 0 0", "30 40 -5  0 -1 0"});
  press("MEAS_OK");
  await("res_entry", "25.020");
  press("resOK");
  await_sight("TOGGLEB_CIRCLE");
  EXPECT_THAT(end_learning(),
              HasSubstr("BORE = GEOM/CIRCLE; XY_PLANE\nMOVE/PROBE; 37.97, 40, 200\nMEASURE/;"));
}

TEST_F(AutomaticLearning, TheArgumentsHoldWhatTheMachineWasShownScreenshot) {
  learn_at_machine(kBoredPlate);
  learn_move_to("part 30 40 20");
  choose(kMeasuring, "ME_CIRCLE", "autoESC");
  show_the_machine({"30 40 -5  1 0 0", "30 40 -5  0 1 0", "30 40 -5  -1 0 0"});
  press("autoOK");
  await("exec_manage");
  picture("automatic-back-to-arguments");
  press("autoDOARG");
  await("arg_popup");
  press("argOK");
  let_it_measure();
  press("MEAS_OK");
  await("res_entry", "25.020");
}

// Through two walls, if it went straight.
TEST_F(AutomaticLearning, OneMoreTakesTheWayToTheNextBoreScreenshot) {
  learn_at_machine(
      "block 0 0 -20  100 60 0\nbore 30 30 0  0 0 -1  10  15\n"
      "bore 70 30 0  0 0 -1  8  15\n");
  learn_move_to("part 30 30 20");
  choose(kMeasuring, "ME_CIRCLE", "autoESC");
  const auto measure = [this](const std::string& place) {
    show_the_machine({place + "  1 0 0", place + "  0 1 0", place + "  -1 0 0"});
    press("autoOK");
    let_it_measure();
    press("MEAS_OK");
    await("res_entry");
  };
  measure("30 30 -5");
  press("resREPEAT");
  await("point_manage", "0 of 3");
  picture("way-to-the-next");
  jog("part 30 30 20");
  press("autoMOVE");
  await("point_manage", "0 of 3");
  picture("way-learned");
  jog("part 70 30 20");
  at_machine("print\n");
  measure("70 30 -5");
  press("resREPEAT");
  jog("part 30 30 20");
  measure("30 30 -5");  // where nobody learns a way, the run finds one
  press("resOK");
  await_sight("resOK", false);
  learn_move_to("part 70 30 20");
  EXPECT_THAT(end_learning(),
              HasSubstr("SCREEN\nMOVE/PROBE; 30, 30, 20\nMOVE/PROBE; 70, 30, 20\nCIR2 = "));
  run_with("FILE/WRITE; SCREEN, \"%.2f %.2f.\", CIR3.D, CIR2.D\n");
  for (const char* bore : {"CIR1", "CIR2", "CIR3"}) await("PPVScreen", bore), press("xresOK");
  await_text("20.00 16.00.");
}

// "By hand" led to a page that nothing satisfied.
TEST_F(AutomaticLearning, ASlotIsOnlyMeasuredByItsPattern) {
  learn_at_machine("block 0 0 -20  100 60 0\ncut slot 40 30 1  60 30 1  0 0 -1  8 15\n");
  choose(kMeasuring, "ME_SLOT", "argOK");
  press("argOK");
  await("point_manage", "0 of 5");
  EXPECT_TRUE(hands.sees("autoDOARG"));
  EXPECT_FALSE(hands.sees("autoAUTOOFF"));
}

// Who wants another kind than "One more" offers has come out of the last bore by then.
TEST_F(AutomaticLearning, CancelLeavesTheWayThatWasLearned) {
  learn_at_machine(kBoredPlate);
  choose(kMeasuring, "ME_CIRCLE", "autoESC");
  await("point_manage", "0 of 3");
  jog("part 30 40 20");
  press("autoMOVE");
  await("point_manage", "0 of 3");
  jog("part 30 40 -5");
  touch("30 40 -5  1 0 0");
  await("point_manage", "1 of 3");
  press("autoESC");
  await_sight("autoESC", false);
  jog("part 30 40 20");
  learn_move_to("part 70 40 20");
  const std::string text = end_learning();
  EXPECT_THAT(text, HasSubstr("\nMOVE/PROBE; 30, 40, 20\nMOVE/PROBE; 70, 40, 20\nENDOF"));
}

TEST_F(AutomaticLearning, ATipIsQualifiedAfterARefusalAndAnEscapeScreenshot) {
  write_macro("LEARN.MAC", "MOVE/PROBE; 200, 100, 90\n");
  learn_at_machine("reference 200 100 50 12.5\n");
  const std::string qualify = "T1 = QUALIFY/NEW_TIP; , OUTER, 2, 4, , , , 25";
  key_in(qualify);
  await("arg_popup", "(-298)");  // before any touch is asked for
  picture("no-reference-sphere");
  press("argESC");
  await("keyboard");
  learn("QUALIFY/SETUP; 25, 0, 0, 0");
  key_in(qualify);
  await("sphere_manage", "pole");
  picture("automatic-pole");
  press("autoESC");
  await("keyboard");
  key_in(qualify);
  await("sphere_manage");
  press("autoOK");
  int taken = 0;
  await("point_manage", "0 of 4");
  for (const char* from :
       {"200 100 80  0 0 -1", "230 100 50  -1 0 0", "200 130 50  0 -1 0", "170 100 50  1 0 0"}) {
    at_machine(std::string("touch ") + from + "\n");
    await("point_manage", std::to_string(++taken) + " of 4");
  }
  at_machine("jog 200 100 90\n");
  press("autoOK");
  await("exec_manage");
  EXPECT_FALSE(hands.sees("autoNOEXEC"));
  press("autoEXEC");
  await("keyboard", "OK");
  learn("DONE/;");
  expect_value("T1.D", "29");  // of the sphere through the ball's centres
  EXPECT_THAT(end_learning(), HasSubstr("NEW_TIP; , OUTER, 2, 4, 200, 100, 50, 25, 0, 0, 1\n"));
}

TEST_F(AutomaticLearning, ARunAsksForWrongAndMissingArguments) {
  start_with_part(kBoredPlate, "", {});
  execute(
      "MOVE/CONFIRM; NEVER, NEVER\nMOVE/PROBE; 30, 40, HIGHT\n"
      "C1 = GEOM/CIRCLE; , INNER, 4, , , , 25\nDONE/;\n"
      "FILE/WRITE; SCREEN, \"D %.2f\", C1.D\nMANUAL/HITS; 400\nENDOF/PROGRAM;\n");
  await("arg_popup");
  output_of("xdotool sleep 1 type 20");  // in place of the selected text
  output_of("xdotool key Return");
  await("arg_popup", "(-47)");
  press("argOK");
  touch_bore();
  press("autoOK");
  await("exec_manage");
  press("autoEXEC");
  EXPECT_THAT(await("arg_popup"), HasSubstr("At most 360"));
  EXPECT_THAT(written, HasSubstr("D 25.02"));
  press("argESC");
  EXPECT_EQ(next_state(), kErrArgumentsNeeded);
  EXPECT_THAT(await("ErrorRecScreen"), HasSubstr("At most 360"));
  press("xerrABORT");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(tree.read(kText), HasSubstr("HIGHT"));  // a correction holds for this run only
}

TEST_F(AutomaticLearning, ACorrectedTextIsWrittenAndTooManyArgumentsStopTheRun) {
  start_window(kAtADesk);
  execute("TEXT/WRITE; , {\nsmall Letters\n  second line}\nUNITS/MM; 1, 2\nENDOF/PROGRAM;\n");
  await("arg_popup");
  EXPECT_TRUE(hands.type("fdkeybd-0", "screen"));
  expect_to_stop_with(kErrArgumentsNeeded);
  EXPECT_THAT(written, HasSubstr("small Letters\n  second line"));
}

}  // namespace
}  // namespace qt7::test
