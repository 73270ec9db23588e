// What goes wrong while features and moves are learned: faults of the machine, features that are
// given up, clicks at the wrong moment. Afterwards program, hits and machine must still agree.
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

const std::vector<std::string> kBore = {"50 40 -5  1 0 0", "50 40 -5  0 1 0", "50 40 -5  -1 0 0",
                                        "50 40 -5  0 -1 0"};
const std::vector<std::string> kSphere = {"100 100 90  0 0 -1", "130 100 60  -1 0 0",
                                          "100 130 60  0 -1 0", "70 100 60  1 0 0",
                                          "100 70 60  0 1 0"};
constexpr const char* kReference = "reference 100 100 60 12.5\nprobe 3.98\n";
constexpr const char* kSavedHits = "/u/qt7/part/PLATE/buffer/afr";
constexpr const char* kCircle = "C1 = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20";

class LearningMishaps : public LearnSitting {
 protected:
  void no_patterns() { set_setting(setting::kDccMode, 0); }
  void by_hand() { no_patterns(), set_setting(setting::kMoveMode, 0); }
  void measure(const std::string& macro, const std::string& part = kPlate) {
    write_macro("LEARN.MAC", macro);
    learn_at_machine(part);
    await_hits(0);
  }
  void give_up(const char* button) {
    press(button);
    await("msg_manage");
    press("msgOK");
  }
  void give_up_but_keep_the_tip() {
    press("MEAS_ESC");
    await("msg_manage");
    press("msgAUX");
    await_sight("measFORM", false);
  }
  void execute_circle() {
    key_in(kCircle);
    await("exec_manage");
    press("autoEXEC");
  }
  void expect_hits_corrected() {
    ASSERT_EQ(GetAttachedSys(0), 0);
    EXPECT_TRUE(wait_for([] { return cv()->tip.data.rbyteoffset != -1 && cv()->tip.comp; }));
  }
  // Menus follow the real pointer.
  void click(const std::string& name) {
    await_sight(name.c_str());
    output_of("xdotool search --onlyvisible --name '^" + name +
              "$' mousemove --window %1 10 10 sleep 0.5 click 1");
  }
  std::string learned() { return std::regex_replace(end_learning(), std::regex("([;,]) "), "$1"); }
};

TEST_F(LearningMishaps, AKeyedHitThatMissesIsNotCounted) {
  no_patterns();
  write_macro("MEAS_HIT.MAC", "MEASURE/; 50, 40, -5, 0, 0, -1\n");
  measure("HOLE = MACRO/CIRCLE;\nWIDE = %HOLE_D\n");
  touch_all({kBore[0]});
  press("MEAS_HIT");
  await("arg_popup");
  give_up("argESC");
  EXPECT_EQ(await("measure"), "1 of 4");
  touch_all({kBore[1], kBore[2], kBore[3]}, 1);
  press("MEAS_OK");
  EXPECT_THAT(
      learned(),
      ContainsRegex("XY_PLANE\n(MOVE[^\n]*\n)?(MEASURE/[^\n]*\n){4}DONE/;\nWIDE = 20[.0]*\n"));
}

TEST_F(LearningMishaps, RecalledHitsAreTakenBackTogether) {
  by_hand();
  write_macro("MEAS_RECA.MAC", "RECALL/BUFFER; RIM, 1\n");
  measure("FIRST = MACRO/CIRCLE;\nBUFFER/SAVE; RIM\nHOLE = MACRO/CIRCLE;\n");
  touch_all(kBore);
  press("MEAS_OK");
  await_hits(0);
  touch_all({kBore[0]});
  press("MEAS_RECALL");
  await_hits(5);
  press("MEAS_CLEAR");
  EXPECT_EQ(await("measure"), "1 of 4");
  touch_all({kBore[1], kBore[2], kBore[3]}, 1);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("HOLE = GEOM/CIRCLE;XY_PLANE\nMANUAL/HITS;4\nDONE/;"));
}

TEST_F(LearningMishaps, AnEmergencyStopBetweenThePointsIsShownAndCostsNoHit) {
  learn_at_machine();
  key_in("C1 = GEOM/CIRCLE; , INNER, 4, , , , 20");
  await("point_manage", "0 of 3");
  touch(kBore[0]);
  await("point_manage", "1 of 3");
  at_machine("estop\n");
  await("msge_manage");
  tell_machine("release\n");
  press("msgeOK");
  await("point_manage", "1 of 3");
  at_machine("touch " + kBore[1] + "\ntouch " + kBore[2] + "\n");
  await("point_manage", "3 of 3");
  press("autoOK");
  await("exec_manage");
  press("autoEXEC");
  EXPECT_EQ(await("keyboard"), "OK");
  learn("DONE/;");
  EXPECT_THAT(learned(), HasSubstr("C1 = GEOM/CIRCLE;,INNER,4,50,40,-5,20\nDONE/;"));
}

TEST_F(LearningMishaps, APatternThatFailsIsLearnedOnceWhenItSucceeds) {
  learn_at_machine(kPlate, {"--real-speed"});
  learn("MOVE/PROBE; 50, 40, 20");
  tell_machine("miss\n");
  execute_circle();
  await("arg_popup");
  press("argOK");
  await("exec_manage");
  press("autoEXEC");
  await("wait_manage");
  tell_machine("estop\n");
  await("arg_popup");
  tell_machine("release\n");
  press("argOK");
  await("exec_manage");
  press("autoEXEC");
  EXPECT_EQ(await("keyboard"), "OK");
  learn("DONE/;");
  learn("CHECK = SQRT(0.002 - ABS(C1.D - 20))");
  EXPECT_THAT(learned(), HasSubstr("50,40,20\nC1 = GEOM/CIRCLE;,INNER,4,50,40,-5,20\nDONE/;"));
}

TEST_F(LearningMishaps, AQualificationThatIsLeftUnfinishedEnds) {
  by_hand();
  learn_at_machine(kReference);
  learn("QUALIFY/SETUP; 25, 0, 0, 0");
  learn("T1 = QUALIFY/NEW_TIP;");
  learn("P1 = GEOM/POINT;");
  expect_hits_corrected();
}

TEST_F(LearningMishaps, ATipKeepsItsWristAnglesAndIsChosenInsideAFeature) {
  by_hand();
  set_setting(setting::kMotorWrist, 1);
  measure("QUALIFY/SETUP; 25, 0, 0, 0\nMOVE/WRIST; 15, 30\nT1 = MACRO/NEW_TIP;\nP = MACRO/POINT;\n",
          kReference);
  touch_all(kSphere);
  press("MEAS_OK");
  await("msg_manage");
  press("msgBUX");  // once more
  await_hits(0);
  touch_all(kSphere);
  press("MEAS_OK");
  EXPECT_THAT(await("msg_manage"), HasSubstr("3.98"));
  press("msgOK");
  await_hits(0);
  press("MEAS_TIP");
  await("inputscreen");
  press("aOK");
  await_hits(0);
  touch_all({kSphere[0]});
  press("MEAS_OK");
  expect_hits_corrected();
  EXPECT_THAT(learned(),
              ContainsRegex("PROGRAM/PAUSE[^\n]*15[^\n]*\nMOVE/WRIST;15,30\nT1 = QUALIFY/NEW_TIP;\n"
                            "MANUAL/HITS;5\nDONE/;\nP = [^\n]*\nQUALIFY/TIP;T1\nMANUAL/HITS;1\n"));
}

TEST_F(LearningMishaps, ACancelledMacroGivesUnitsAndAlignmentBack) {
  by_hand();
  write_macro("ME_POINT.MAC",
              "V = 1\nUNITS/INCH;\nUNITS/ANGLE; DMS, DMS\nALIGN/MOVE; 2, 1, 0\n"
              "ALIGN/ROTATE; 90, Z_AXIS\n%Q = MACRO/POINT;\n"
              "ALIGN/PART; YZ_PLANE, Z_AXIS, %Q, XYZ\nP = MACRO/POINT;\n");
  write_macro("LEARN.MAC", "ALIGN/MOVE; 10, 20, 0\n");
  learn_at_machine();
  choose(kMeasuring, "ME_POINT", "MEAS_HELP");
  await_hits(0);
  touch_all({"20 20 5  0 0 -1"});
  press("MEAS_OK");
  await_hits(0);
  give_up("MEAS_ESC");
  await_sight("measFORM", false);
  ASSERT_EQ(GetAttachedSys(0), 0);
  EXPECT_EQ(cv()->angle_format, 1);
  learn_move_to("50.8 127 25.4");
  EXPECT_THAT(learned(), HasSubstr("\nALIGN/MOVE;10,20,0\nMOVE/PROBE;40.8,107,25.4\nENDOF"));
}

// The tip stays in force, with the way to where it was chosen. The names of places are gone.
TEST_F(LearningMishaps, WhatStaysOfACancelledMacroCountsInTheMacrosCoordinates) {
  by_hand();
  const std::string outside = "ALIGN/MOVE; 10, 20, 0\nALIGN/ROTATE; 30, Z_AXIS\n",
                    inside =
                        "UNITS/INCH;\nALIGN/PART; YZ_PLANE, Z_AXIS, ORIGIN, YXZ\n"
                        "ALIGN/MOVE; 1, 2, 3\nALIGN/ROTATE; 20, Y_AXIS\n";
  measure("QUALIFY/SETUP; 25, 0, 0, 0\nT1 = MACRO/NEW_TIP;\nT2 = MACRO/NEW_TIP;\n" + outside,
          kReference);
  for (const bool first : {true, false}) {
    touch_all(kSphere);
    press("MEAS_OK");
    await("msg_manage");
    press("msgOK");
    if (first) await_hits(0);
  }
  await_sight("measFORM", false);
  write_macro("ME_POINT.MAC", inside +
                                  "V = 4\nMOVE/PROBE; V, 3, 2\nQUALIFY/TIP; T1\nALIGN/OFF;\n"
                                  "UNITS/MM;\nP = MACRO/POINT;\n");
  choose(kMeasuring, "ME_POINT", "MEAS_HELP");
  await_hits(0);
  give_up_but_keep_the_tip();
  std::string text = learned();
  const std::string way = "MOVE/PROBE;4,3,2\nQUALIFY/TIP;T1\n";
  text.erase(0, text.find("ALIGN/MOVE"));
  ASSERT_NE(text.find(way), text.npos) << text;
  text.replace(text.find(way), way.size(), "A = DEFINE/POINT; 4, 3, 2\n");
  execute(
      text.insert(text.find("ENDOF"),
                  inside + "B = DEFINE/POINT; 4, 3, 2\n" +
                      "FILE/WRITE; SCREEN, \"off by %.3f %.3f %.3f of %.1f\", A.X-B.X, A.Y-B.Y, "
                      "A.Z-B.Z, A.X\n"));
  await_text("off by");
  EXPECT_THAT(written, HasSubstr("off by 0.000 0.000 0.000 of 4.0"));
}

// Such as the way to a rack, wherever the next part lies.
TEST_F(LearningMishaps, AWayInARecalledAlignmentStaysOnTheMachine) {
  no_patterns();
  set_setting(setting::kMotorWrist, 1);
  write_macro("LEARN.MAC",
              "ALIGN/MOVE; 40, 30, 0\nALIGN/ROTATE; 90, Z_AXIS\nALIGN/SAVE; RACK, PORT\n"
              "ALIGN/OFF;\nALIGN/MOVE; 10, 20, 0\n");
  write_macro("ME_POINT.MAC",
              "UNITS/INCH;\nALIGN/RECALL; RACK, PORT\nALIGN/MOVE; 0, 0, 1\nMOVE/PROBE; 2, 4/2, 5\n"
              "MOVE/RELATIVE; 0.5, 0, 0\nMOVE/WRIST; 15, 30\nP = MACRO/POINT;\n");
  learn_at_machine();
  choose(kMeasuring, "ME_POINT", "MEAS_HELP");
  await_hits(0);
  give_up_but_keep_the_tip();
  EXPECT_THAT(learned(), HasSubstr("\nALIGN/OFF;\nMOVE/PROBE;-10.8,80.8,152.4\n"
                                   "MOVE/RELATIVE;0,12.7,0\nMOVE/WRIST;15,30\nALIGN/ON;\nENDOF"));
}

// The program has saved it, or moves it to what it measures.
TEST_F(LearningMishaps, AWayInARecalledAlignmentThatEachRunMeasuresGoesWithThePart) {
  no_patterns();
  set_setting(setting::kMotorWrist, 1);
  write_macro("LEARN.MAC",
              "ALIGN/MOVE; 5, 0, 0\nALIGN/SAVE; RACK, PORT\nH = DEFINE/POINT; 40, 30, 0\n"
              "ALIGN/PART; XY_PLANE, X_AXIS, H, XYZ\nALIGN/SAVE; RACK, PART\n"
              "ALIGN/MOVE; 10, 20, 0\n");
  write_macro("ME_POINT.MAC",
              "ALIGN/RECALL; RACK, PART\nMOVE/PROBE; 50, 50, 120\nMOVE/WRIST; 15, 30\n"
              "ALIGN/RECALL; RACK, PORT\nALIGN/MOVE; H.X, H.Y, 0\nMOVE/PROBE; 60, 50, 120\n"
              "MOVE/WRIST; 30, 30\nP = MACRO/POINT;\n");
  learn_at_machine();
  choose(kMeasuring, "ME_POINT", "MEAS_HELP");
  await_hits(0);
  give_up_but_keep_the_tip();
  EXPECT_THAT(learned(), HasSubstr("\nALIGN/MOVE;10,20,0\nALIGN/MOVE;-10,-20,0\n"
                                   "MOVE/PROBE;50,50,120\nMOVE/WRIST;15,30\n"
                                   "MOVE/PROBE;60,50,120\nMOVE/WRIST;30,30\n"
                                   "ALIGN/MOVE;10,20,0\nENDOF"));
}

TEST_F(LearningMishaps, ATipThatIsKeptAtCancelKeepsItsWristAnglesAndTheSpheresSize) {
  by_hand();
  set_setting(setting::kMotorWrist, 1);
  measure("QUALIFY/SETUP; 25, 0, 0, 0\nMOVE/WRIST; 15, 30\nT1 = MACRO/NEW_TIP;\n", kReference);
  touch_all(kSphere);
  press("MEAS_OK");
  await("msg_manage");
  press("msgESC");
  await("msg_manage");
  press("msgAUX");
  await_sight("measFORM", false);
  EXPECT_THAT(learned(), ContainsRegex("QUALIFY/SETUP;25,0,0,0\nMOVE/WRIST;15,30\n"
                                       "PROGRAM/PAUSE[^\n]*15[^\n]*\nMOVE/WRIST;15,30\nT1 = "));
}

// The sphere stands on the machine, here between the tip and the next part's first place.
class BesideTheNextPart : public LearningMishaps {
 protected:
  void learn_beside(const char* unit, const char* alignment, const char* macro = "") {
    write_macro("LEARN.MAC", "QUALIFY/SETUP; 25, 0, 0, 0\nMOVE/PROBE; 100, 100, 110\n" +
                                 std::string(unit) + alignment +
                                 "ALIGN/ROTATE; 25, Z_AXIS\nALIGN/ROTATE; 10, X_AXIS\n" + macro);
    learn_at_machine(kReference);
  }
  void let_it_qualify() {
    jog("100 100 110");
    press("autoOK");
    show_the_machine({kSphere.begin(), kSphere.begin() + 4}, "");
    jog("100 100 110");
    press("autoOK");
    let_it_measure();
    press("MEAS_OK");
    await("msg_manage");
  }
  void leave() {
    await_sight("measFORM", false);
    learn_move_to("100 100 110");
  }
  static std::string for_next_part(std::string text, const std::string& origin = "240, 130, 60",
                                   const char* next_origin = "140, 130, 60") {
    return text.replace(text.find(origin), origin.size(), next_origin);
  }
  void expect_sphere_found(std::string text) {
    execute(text.insert(text.find("ENDOF"),
                        "UNITS/MM;\nFILE/WRITE; SCREEN, \"%.2f at %.2f\", TIP1.D, TIP1.X\n"));
    await_text(" at ");
    EXPECT_THAT(written, HasSubstr("28.98 at")) << text;
  }
  void expect_sphere_found_once() {
    const std::string text = for_next_part(end_learning());
    EXPECT_EQ(text.find("ALIGN/OFF"), text.rfind("ALIGN/OFF")) << text;
    EXPECT_EQ(text.find("/NEW_TIP"), text.rfind("/NEW_TIP")) << text;
    expect_sphere_found(text);
  }
};

TEST_F(BesideTheNextPart, ThePatternFindsTheSphereAndAnErrorsHandlerTheAlignment) {
  learn_beside("", "ALIGN/MOVE; 240, 130, 60\n", "%NEW = MACRO/NEW_TIP;\n");
  let_it_qualify();
  press("msgOK");
  leave();
  std::string text = for_next_part(end_learning());
  expect_sphere_found(text);
  EXPECT_EQ(next_state(), kIsIdle);
  tell_machine("miss\n");
  text.insert(text.find("ENDOF"), "LOST = FILE/WRITE; SCREEN, \"alignment %g\", ALIGN.ACTIVE\n");
  execute("ON_ERROR/GENERAL; LOST\n" + text);
  await_text("alignment 1");
}

TEST_F(BesideTheNextPart, RepeatedTouchesFindTheSphere) {
  no_patterns();
  learn_beside("UNITS/INCH;\n", "ALIGN/MOVE; 10, 5, 2\n", "%NEW = MACRO/NEW_TIP;\n");
  const Places beside = {"130 100 90", "130 130 60", "70 130 60", "70 70 60", "100 70 90"};
  for (int i = 0; i < 5; ++i) {
    touch_all({kSphere[i]}, i);
    jog(beside[i]);
    at_machine("print\n");
    await_hits(i + 1), await_hits(i + 1);  // the move is learned; the screen is ready
  }
  press("MEAS_OK");
  await("msg_manage");
  press("msgOK");
  leave();
  expect_sphere_found(for_next_part(end_learning(), "10, 5, 2", "6, 5, 2"));
}

TEST_F(BesideTheNextPart, ATipThatIsKeptAtCancelFindsTheSphereToo) {
  learn_beside("", "ALIGN/MOVE; 240, 130, 60\n");
  choose(kTips, "TIP_NEW", "autoOK");
  let_it_qualify();
  press("msgBUX");  // once more
  await("sphere_manage");
  let_it_qualify();
  press("msgESC");
  EXPECT_THAT(await("msg_manage"), HasSubstr("NONE"));
  press("msgESC");  // back to the summary
  await("msg_manage");
  press("msgESC");
  await("msg_manage");
  press("msgAUX");
  leave();
  expect_sphere_found_once();
}

TEST_F(BesideTheNextPart, ATipWhoseSummaryWaitsWhenTheSittingIsEndedFindsTheSphereToo) {
  learn_beside("", "ALIGN/MOVE; 240, 130, 60\n", "%NEW = MACRO/NEW_TIP;\n");
  let_it_qualify();
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  const std::string text = for_next_part(learned_text());
  EXPECT_THAT(text, HasSubstr("DONE/;\nMOVE/RELATIVE"));
  expect_sphere_found(text);
}

TEST_F(BesideTheNextPart, ATipWhoseMacroIsCancelledLaterIsGivenBackOrStaysLearned) {
  write_macro("TIP_NEW.MAC", "%NEW = MACRO/NEW_TIP;\nP = MACRO/POINT;\n");
  learn_beside("", "ALIGN/MOVE; 240, 130, 60\n");
  for (const char* answer : {"msgOK", "msgAUX"}) {
    choose(kTips, "TIP_NEW", "autoOK");
    let_it_qualify();
    press("msgOK");
    await_hits(0);
    press("MEAS_ESC");
    EXPECT_THAT(await("msg_manage"), HasSubstr("NONE"));
    press(answer);
    await_sight("measFORM", false);
  }
  leave();
  expect_sphere_found_once();
}

TEST_F(LearningMishaps, ATipThatStaysInForceStaysLearned) {
  by_hand();
  write_macro("MEAS_TIP.MAC", "QUALIFY/TIP; T1\n");
  measure("QUALIFY/SETUP; 25, 0, 0, 0\nT1 = MACRO/NEW_TIP;\nT2 = MACRO/NEW_TIP;\n", kReference);
  touch_all({kSphere[0]});
  press("MEAS_ESC");
  EXPECT_THAT(await("msg_manage"), Not(HasSubstr("NONE"))) << "no other tip was chosen";
  press("msgESC");
  await_hits(1);
  touch_all({kSphere.begin() + 1, kSphere.end()}, 1);
  for (const bool first : {true, false}) {
    press("MEAS_OK");
    await("msg_manage");
    press("msgOK");
    if (first) await_hits(0), touch_all(kSphere);
  }
  await_sight("measFORM", false);

  const auto keep_the_tip = [this](const char* former) {
    EXPECT_THAT(await("msg_manage"), HasSubstr(former));
    press("msgAUX");
  };
  choose(kMeasuring, "ME_SPHERE", "MEAS_HELP");
  await_hits(0);
  touch_all({kSphere[0], kSphere[1]});
  press("MEAS_TIP");
  await_hits(2);
  touch_all({kSphere[2]}, 2);
  press("MEAS_CLEAR");
  await_hits(2);
  press("MEAS_CLEAR");
  keep_the_tip("T2");
  await_hits(1);
  touch_all({kSphere.begin() + 1, kSphere.end()}, 1);
  press("MEAS_OK");
  await("res_entry");
  press("resOK");
  await_sight("resOK", false);

  write_macro("MEAS_TIP.MAC", "QUALIFY/TIP; T2\n");
  choose(kMeasuring, "ME_SPHERE", "MEAS_HELP");
  await_hits(0);
  touch_all({kSphere[0]});
  press("MEAS_TIP");
  await_hits(1);
  press("MEAS_ESC");
  keep_the_tip("T1");
  await_sight("measFORM", false);
  EXPECT_THAT(learned(),
              ContainsRegex("GEOM/SPHERE;[^\n]*\nMANUAL/HITS;1\nQUALIFY/TIP;T1\n"
                            "MANUAL/HITS;4\nDONE/;\nREPORT[^\n]*\nQUALIFY/TIP;T2\nENDOF"));
}

TEST_F(LearningMishaps, AThrownAwayQualificationStaysLearnedWithItsTipInForce) {
  by_hand();
  measure("QUALIFY/SETUP; 25, 0, 0, 0\nT1 = MACRO/NEW_TIP;\nP = MACRO/POINT;\n", kReference);
  touch_all(kSphere);
  press("MEAS_OK");
  await("msg_manage");
  press("msgBUX");  // once more
  await_hits(0);
  ASSERT_EQ(GetAttachedSys(0), 0);
  EXPECT_NE(cv()->tip.data.rname, "T1");
  touch_all(kSphere);
  press("MEAS_OK");
  await("msg_manage");
  press("msgOK");
  await_hits(0);
  give_up_but_keep_the_tip();
  EXPECT_EQ(cv()->tip.data.rname, "T1");
  EXPECT_THAT(learned(), ContainsRegex("T1 = QUALIFY/NEW_TIP;\nMANUAL/HITS;5\nDONE/;\nENDOF"));
}

TEST_F(LearningMishaps, WristAndTableAreLearnedWhereTheyStand) {
  set_setting(setting::kMotorWrist, 1);
  set_setting(setting::kRotaryTable, 1);
  learn_at_machine("table 200 300 0\n");
  const auto learn_place = [this](const char* line) {
    key_in(line);
    await("move_manage");
    press("autoOK");
    EXPECT_EQ(await("keyboard"), "OK") << line;
  };
  learn("MOVE/PROBE; 5, 6, 20");
  learn("MOVE/WRIST; 15, 30");
  learn("MOVE/TABLE; BY_ANGLE, 40");
  learn_place("MOVE/WRIST;");
  learn_place("MOVE/ALL;");
  learn("MOVE/TABLE; BY_ANGLE, 10");
  learn("MOVE/ALL; 5, 6, 30");
  learn_place("MOVE/TABLE; SHORTEST");
  EXPECT_THAT(learned(), AllOf(HasSubstr("MOVE/WRIST;15,30\nMOVE/ALL;5,6,20,15,30,,40\n"),
                               HasSubstr("MOVE/TABLE;SHORTEST,50\n")));
}

// The page had shown the former line again, and Return made the move once more.
TEST_F(LearningMishaps, ALineThatIsTypedTooEarlyIsAskedForAgain) {
  learn_at_machine(kPlate, {"--real-speed"});
  learn("MOVE/PROBE; 5, 5, 20");
  key_in("MOVE/RELATIVE; 0, 0, 100");
  await_traffic("MOVABS 5.0000,5.0000,120");
  key_in("A = 1");
  EXPECT_THAT(await("keyboard"), HasSubstr("Type it again"));
  picture("typed-too-early");
  strike("keyIN", "Return");
  await("keyboard");
  learn("B = 2");
  EXPECT_THAT(learned(), HasSubstr("MOVE/RELATIVE;0,0,100\nB = 2\nENDOF"));
}

// It went to a button, which closed the page.
TEST_F(LearningMishaps, BehindAMoveTheNextLineIsTypedAlsoAfterARun) {
  learn_at_machine();
  key_in("EXEC/PROGRAM;");
  await("AppendScreen"), press("xappendCONTINUE");
  await("ContinueLearn");
  learn("MOVE/PROBE; 20, 20, 40");
  learn("A = 1");
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;20,20,40\nA = 1\nENDOF"));
}

TEST_F(LearningMishaps, AnAutomaticFeatureAndAHitAreLearnedInInches) {
  write_macro("LEARN.MAC", "UNITS/INCH;\nMOVE/CONFIRM; NEVER, NEVER\n");
  learn_at_machine();
  learn("MOVE/PROBE; 2, 1.5, 1");
  key_in("C1 = GEOM/CIRCLE; , INNER, 4");
  await("point_manage", "0 of 3");
  at_machine("touch " + kBore[0] + "\ntouch " + kBore[1] + "\ntouch " + kBore[2] + "\n");
  await("point_manage", "3 of 3");
  press("autoOK");
  await("exec_manage");
  press("autoEXEC");
  EXPECT_EQ(await("keyboard"), "OK");
  learn("DONE/;");
  learn("P1 = GEOM/POINT;");
  key_in("MEASURE/;");
  await("move_manage");
  at_machine("touch " + kBore[0] + "\njog 50 40 -5\n");
  await("keyboard", "OK");
  learn("DONE/;");
  EXPECT_THAT(learned(), AllOf(ContainsRegex("INNER,4,1.968[0-9]*,1.574[0-9]*,-0.196[0-9]*,0.787"),
                               ContainsRegex("MEASURE/;2.283[0-9]*,1.574")));
}

TEST_F(LearningMishaps, AFileOfHitsIsClosedByCancel) {
  by_hand();
  write_macro("LEARN.MAC", "@GEOM/SETPOINT;\n");
  learn_at_machine();
  press_until_seen("argOK", "MEAS_ESC");
  await_hits(0);
  touch_all({kBore[0]});
  give_up("MEAS_ESC");
  await_sight("measFORM", false);
  learn("P = GEOM/POINT;");
  key_in("MEASURE/;");
  await("move_manage");
  touch(kBore[0]);
  await("keyboard", "OK");
  learn("DONE/;");
  EXPECT_THAT(learned(), Not(HasSubstr("SETPOINT")));
}

TEST_F(LearningMishaps, AHollowProbeLocatesTheSphereBeforeAnyTipExists) {
  by_hand();
  measure("R = MACRO/LOCATE; 25, 10\nT = MACRO/TAPER;\n", kReference);
  press("MEAS_HIT");
  await_hits(1);
  press("MEAS_OK");
  ASSERT_THAT(question("measure"), testing::StartsWith("0 of "));
  for (const char* place : {"104 100 90", "100 104 90", "96 100 90", "108 100 100", "92 100 100",
                            "100 108 100", "100 92 100"}) {
    at_machine(std::string("jog ") + place + "\n");
    at_machine("");  // until the counters show it
    press("MEAS_HIT");
    await("measure");
  }
  at_machine("done\n");
  await("msg_manage");
  press("msgOK");
  EXPECT_THAT(learned(), HasSubstr("R = QUALIFY/LOCATE;25,10\nMANUAL/HITS;1\nDONE/;\n"
                                   "T = QUALIFY/TAPER;\nMANUAL/HITS;7\nDONE/;"));
}

TEST_F(LearningMishaps, AMacrosOwnPatternIsNotStartedByTheEscapeKeyAndCanBeStopped) {
  write_macro("LEARN.MAC",
              "SETUP/MOTION; 2, 2\n#INPUT\n#ENDINPUT\n" + std::string(kCircle) + "\nDONE/;\n");
  learn_at_machine(kPlate, {"--real-speed"});
  await_sight("aOK");
  strike("aOK", "Escape");
  EXPECT_EQ(await("arg_popup"), "GEOM/CIRCLE;");
  press("argOK");
  await("wait_manage");
  strike("autoESC", "Escape");
  await_sight("autoESC", false);
  EXPECT_THAT(learned(), Not(HasSubstr("C1")));
}

TEST_F(LearningMishaps, AQualificationEndsWithEscapeAtThePoleAndWithAMissedTouch) {
  learn_at_machine(kReference);
  learn("QUALIFY/SETUP; 25, 0, 0, 0");
  learn("MOVE/PROBE; 100, 100, 90");
  key_in("T1 = QUALIFY/NEW_TIP; , OUTER, 2, 4, , , , 25");
  await("sphere_manage");
  press("autoESC");
  await("keyboard");
  expect_hits_corrected();
  key_in("T1 = QUALIFY/NEW_TIP; , OUTER, 2, 4, 100, 100, 120, 25, 0, 0, 1");
  await("exec_manage");
  press("autoEXEC");
  await("arg_popup");
  expect_hits_corrected();
  EXPECT_EQ(cv()->tip.data.vectcomp, 0) << "the tip has no table of diameters";
}

TEST_F(LearningMishaps, ARunThatAsksForPointsOutlastsEscapeAndAnEmergencyStop) {
  start_all();
  execute("MOVE/CONFIRM; NEVER, NEVER\nHOLE = GEOM/CIRCLE; , INNER, 4, , , , 20\n" +
          std::string(kWriteDiameter) + "ENDOF/PROGRAM;\n");
  await("arg_popup");
  press("argOK");
  await("point_manage");
  strike("autoESC", "Escape");
  await("arg_popup");
  press("argOK");
  await("point_manage");
  at_machine("estop\n");
  await("msge_manage", "emergency");
  tell_machine("release\n");
  press("msgeOK");
  await("point_manage", "0 of 3");
  at_machine("touch " + kBore[0] + "\ntouch " + kBore[1] + "\ntouch " + kBore[2] + "\n");
  await("point_manage", "3 of 3");
  press("autoOK");
  await("exec_manage");
  press("autoEXEC");
  await_text("D 20.000");
}

TEST_F(LearningMishaps, ARecognitionFromThePaletteKeepsHitsThatCannotBeSavedAndRepeats) {
  by_hand();
  write_macro("QT7.MAC", "#SET %LEARN , LEARN\n#MENU_A M_TIPS\n#ITEM GEOM / ;\n#ENDMENU\n");
  write_macro("LEARN.MAC", "#SET %MENUAB , POWER\n");
  learn_at_machine();
  for (const char* name : {"menu_A0", "menu_APANE0", "TOGGLEB_AFR"}) click(name);
  await("arg_popup");
  press("argOK");
  await_hits(0);
  touch_all(kBore);
  std::filesystem::create_directories(tree(kSavedHits) / "in_the_way");
  press("MEAS_OK");
  await("msge_manage");
  std::filesystem::remove_all(tree(kSavedHits));
  press("msgeOK");
  await_hits(4);
  press("MEAS_OK");
  await("AFRManage");
  press("afrDEVICE");  // the screen
  press("afrOK");
  EXPECT_EQ(await("arg_popup"), "GEOM/AFR;");
  press("argESC");
  await_sight("argESC", false);
  EXPECT_THAT(learned(), HasSubstr("CIR1 = GEOM/CIRCLE;XY_PLANE\nMANUAL/HITS;4\nDONE/;\n"));
}

}  // namespace
}  // namespace qt7::test
