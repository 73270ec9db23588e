// Features are measured by hand on the measure screen of learn mode, and what is learned runs.
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

const std::vector<std::string> kBore = {"50 40 -5  1 0 0", "50 40 -5  0 1 0", "50 40 -5  -1 0 0",
                                        "50 40 -5  0 -1 0"};
constexpr const char* kShowHole =
    "FILE/WRITE; SCREEN, \"%.3f %.3f %.3f.\", HOLE.X, HOLE.Y, HOLE.D\n";

class MeasureScreen : public LearnSitting {
 protected:
  MeasureScreen() {
    set_setting(setting::kMoveMode, 0);  // by hand
    set_setting(setting::kDccMode, 0);
  }
  void measure(const std::string& macro, const std::string& part = kPlate) {
    write_macro("LEARN.MAC", macro);
    learn_at_machine(part);
    await_hits(0);
  }
  std::string learned() { return std::regex_replace(end_learning(), std::regex("([;,]) "), "$1"); }
  void touch_in_run(const std::vector<std::string>& places) {
    await("MeasureScreen");
    for (const std::string& where : places) touch(where);
  }
};

TEST_F(MeasureScreen, ACircleCompletesByItselfAndRunsAgainScreenshot) {
  set_setting(setting::kMoreHitsInLearn, 0);
  measure("%NEW = MACRO/CIRCLE;\n");
  touch_all({kBore[0], "20 20 5  0 0 -1"});
  fill("measLABEL", "ho le");
  fill("measTEXT", "The large bore");
  picture("measure");
  press("MEAS_CLEAR");
  await_hits(1);
  touch_all({kBore[1], kBore[2], kBore[3]}, 1);
  EXPECT_THAT(learned(), HasSubstr("HOLE = GEOM/CIRCLE;XY_PLANE\nTEXT/WRITE;SCREEN,{\nThe large "
                                   "bore}\nMANUAL/HITS;4\nDONE/;\nENDOF"));
  tell_machine("place 3 -2 0\n");
  run_with(kShowHole);
  touch_in_run(kBore);
  await_text("53.000 38.000 20.000.");
}

TEST_F(MeasureScreen, TheLastHitLeavesTheOperatorInHisField) {
  measure("TOP = MACRO/POINT;\n");
  std::this_thread::sleep_for(std::chrono::milliseconds(900));  // he has read the screen
  const auto really = [](const std::string& words) {
    EXPECT_EQ(std::system(("xdotool " + words).c_str()), 0) << words;
  };
  really("search --name '^measTEXT$' mousemove --window %1 30 10 click 1");
  touch_all({"20 20 5  0 0 -1"});
  really("type 'the top '");
  EXPECT_TRUE(hands.sees("measTEXT"));  // a blank would press OK
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("the top"));
}

// What a window manager leaves of 800 x 600.
struct SmallScreen {
  SmallScreen() { setenv("QT7_SCREEN", "800x536x24", 1); }
  ~SmallScreen() { unsetenv("QT7_SCREEN"); }
};
class MeasureOnSmallScreen : SmallScreen, public MeasureScreen {};

TEST_F(MeasureOnSmallScreen, TheTextHasALineAboveTheCounters) {
  set_setting(setting::kMoreHitsInLearn, 0);
  measure("%NEW = MACRO/CIRCLE;\n");
  EXPECT_GE(hands.height_of("measTEXT"), 20);
  touch_all({kBore[0], kBore[1], kBore[2], kBore[3]});
  EXPECT_THAT(learned(), HasSubstr("DONE/;\nENDOF"));
}

TEST_F(MeasureScreen, WhatIsRefusedLeavesFieldsAndHits) {
  measure("HOLE = MACRO/CIRCLE;\n");
  touch_all({kBore[0], kBore[1], kBore[2]});
  const auto refused = [&](const char* field, const char* wrong, const char* right) {
    fill(field, wrong);
    await_sight("MEAS_CLEAR");
    at_machine("done\n");
    const std::string error = await("msge_manage");
    press("msgeOK");
    await_hits(3);
    fill(field, right);
    return error;
  };
  EXPECT_THAT(refused("measLABEL", "A_NAME_OF_25_LETTERS_XYZW", ""), HasSubstr("Too long"));
  EXPECT_THAT(refused("measWKPLAN", "NOWHERE", "XY_PLANE"), HasSubstr("ERROR"));
  at_machine("estop\n");
  await("msge_manage");
  tell_machine("release\n");
  press("msgeOK");
  await_hits(3);
  touch_all({kBore[3]}, 3);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("HOLE = GEOM/CIRCLE;XY_PLANE\nMANUAL/HITS;4\nDONE/;"));
}

TEST_F(MeasureScreen, AnotherFeaturesNameIsTakenOnlyWhenThatOneMayBeLostScreenshot) {
  set_setting(setting::kMoreHitsInLearn, 0);
  measure("OLD = DEFINE/POINT; 1, 2, 3\n%A = MACRO/CIRCLE;\n%B = MACRO/CIRCLE;\n");
  const auto measure_as = [this](const char* name, const char* answer) {
    fill("measLABEL", name);
    touch_all(kBore);
    EXPECT_THAT(await("msge_manage"), HasSubstr("OLD\nAnother feature has this name already"));
    picture("name-taken");
    press(answer);
  };
  measure_as("old", "msgeESC");
  fill("measLABEL", "NEW");
  at_machine("done\n");
  await_hits(0);
  measure_as("old", "msgeOK");
  await_sight("measFORM", false);
  EXPECT_THAT(learned(), AllOf(HasSubstr("\nNEW = GEOM/CIRCLE"), HasSubstr("\nOLD = GEOM/CIRCLE")));
}

TEST_F(MeasureScreen, ABadFitOrFormIsMeasuredAgainAndCancelLearnsNothing) {
  set_setting(setting::kCheckFormError, 1);
  measure("#SET %FORM_VALUE , 0.1\nHOLE = MACRO/CIRCLE;\n");
  touch_all({kBore[0]});
  at_machine("done\n");
  await("msge_manage", "ERROR");
  press("msgeOK");  // again
  await_hits(0);
  touch_all({kBore[0], kBore[1], kBore[2], "30 40 5  0 0 -1"});
  press("MEAS_OK");
  await("msge_manage", "FORM ERROR");
  press("msgeAUX");
  await_hits(0);
  touch_all({kBore[0]});
  press("MEAS_RESET");
  await("msg_manage", "CLEAR ALL HIT ??");
  press("msgESC");
  await_hits(1);
  press("MEAS_ESC");
  await("msg_manage");
  press("msgOK");
  await_sight("measFORM", false);
  learn("AFTER = 1");
  EXPECT_THAT(learned(), HasSubstr("3\nAFTER = 1\nENDOF"));
}

TEST_F(MeasureScreen, AMacroChoosesItsPlaneAndAPointBecomesACircleScreenshot) {
  measure(
      "MACRO/REF_LENGTH;\n%TOP = MACRO/STD_PLANE;\nLONG = %REF_LENGTH\n"
      "HOLE = MACRO/POINT_CIRCLE;\n%OTHER = MACRO/CIRCLE;\nWIDE = %OTHER.D\n");
  touch_all({"10 10 5  0 0 -1", "90 10 5  0 0 -1", "90 70 5  0 0 -1", "10 70 5  0 0 -1"});
  fill("measREFLEN", "80");
  picture("measure-standard-plane");
  press("MEAS_OK");
  await("measure", "0 of 1");
  picture("measure-point");
  touch(kBore[0]);
  await("measure", "1 of 1");
  touch("50 40 -5  1 1 0");
  await("measure", "2 of 4");
  press("MEAS_CLEAR");
  await("measure", "1 of 1");
  touch_all({kBore[1], kBore[2], kBore[3]}, 1);
  press("MEAS_OK");
  await_hits(0);
  press("MEAS_SUBS");
  await("recall_entry", "Substitute");
  at_machine("done\n");
  const std::string text = learned();
  EXPECT_THAT(text,
              AllOf(HasSubstr("MACRO/ICON;XY_PLANE\nPLN1 = GEOM/PLANE;\nMANUAL/HITS;4\nDONE/;\n"
                              "REPORT/STD_PLANE;XY_PLANE\nLONG = 80\n"),
                    HasSubstr("HOLE = GEOM/CIRCLE;PLN1\nMANUAL/HITS;4\nDONE/;\nWIDE = ")));
}

TEST_F(MeasureScreen, AMacrosWayToTakeOffTheBallEndsWithItsPoint) {
  measure("A = MACRO/POINT; VECTOR, X_AXIS\nB = MACRO/POINT;\nC = MACRO/POINT;\n");
  touch_all({"50 40 -5  1 0 0"});
  press("MEAS_OK");
  await_hits(0);
  touch_all({"50 40 -5  0 1 0"});
  press("MEAS_OK");
  await_hits(0);
  press("measPROBECOMP");  // to VECTOR
  await_sight("measWKPLAN");
  touch_all({"50 40 -5  0 1 0"});
  press("MEAS_OK");
  await("msge_manage", "A feature with a direction is needed here");
  press("msgeOK");
  await_hits(1);
  fill("measWKPLAN", "Y_AXIS");
  press("MEAS_OK");
  EXPECT_THAT(learned(),
              AllOf(HasSubstr("A = GEOM/POINT;VECTOR,X_AXIS\n"), HasSubstr("B = GEOM/POINT;YES\n"),
                    HasSubstr("C = GEOM/POINT;VECTOR,Y_AXIS\n")));
}

TEST_F(MeasureScreen, UnderComputerControlTouchesAndMovesAreRepeatedByTheMachine) {
  set_setting(setting::kMoveMode, 1);
  measure("MOVE/CONFIRM; NEVER, NEVER\nHOLE = MACRO/CIRCLE;\n");
  at_machine("jog 50 40 20\n");
  at_machine("print\n");
  await_hits(0);
  // In one go: no touch may get the position of a later one.
  at_machine("touch " + kBore[0] + "\ntouch " + kBore[1] + "\ntouch " + kBore[2] + "\ntouch " +
             kBore[3] + "\n");
  await_hits(4);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,40,20\nMEASURE/;58,40,-5,1,0,0\n"
                                   "MEASURE/;50,48,-5,0,1,0\nMEASURE/;42,40,-5,-1,0,0\n"));
  tell_machine("place 0.3 -0.2 0\n");
  run_with(kShowHole);
  await_text("50.300 39.800 20.000.");
}

TEST_F(MeasureScreen, TouchesAreLearnedAndRepeatedInInchesToo) {
  set_setting(setting::kMoveMode, 1);
  measure("UNITS/INCH;\nMOVE/CONFIRM; NEVER, NEVER\nHOLE = MACRO/CIRCLE;\n");
  at_machine("jog 50 40 20\n");
  at_machine("print\n");
  await_hits(0);
  touch_all(kBore);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;1.9685,1.5748,0.7874\n"
                                   "MEASURE/;2.2835,1.5748,-0.1969,1,0,0\n"));
  tell_machine("place 0.3 -0.2 0\n");
  run_with(kShowHole);
  await_text("1.980 1.567 0.787.");
}

TEST_F(MeasureScreen, TouchesKeepTheirDirectionHoweverFewDecimalsAreConfigured) {
  set_setting(setting::kMoveMode, 1);
  set_setting(setting::kProgramDecimals, 0);
  measure("MOVE/CONFIRM; NEVER, NEVER\nP = MACRO/POINT;\n");
  touch_all({"20.5 20 5  0.6 0 -0.8"});
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("MEASURE/;22.75,20,2,0.6,0,-0.8\n"));
}

TEST_F(MeasureScreen, TheHitAfterTheLastThatFitsChangesNothing) {
  measure("HOLE = MACRO/CIRCLE;\nWIDE = %HOLE_D\n");
  std::string touches;
  for (int hit = 0; hit < kMaxHits; ++hit) touches += "touch " + kBore[hit % 4] + "\n";
  at_machine(touches);
  await_hits(kMaxHits);
  touch("20 20 5  0 0 -1");
  await("msge_manage");
  press("msgeOK");
  await_hits(kMaxHits);
  press("MEAS_OK");
  EXPECT_THAT(learned(), ContainsRegex("MANUAL/HITS;360\nDONE/;\nWIDE = 20[.0]*\n"));
}

TEST_F(MeasureScreen, ButtonMacrosLeaveTheFeatureItsHits) {
  write_macro("MEAS_MOVE.MAC", "MEASURE/; 1, 2, 3, 0, 0, -1\n#ABORT\n");
  write_macro("LEARN.MAC", "%NEW = MACRO/CIRCLE;\nWIDE = %CIR1_D\n");
  learn_at_desk();
  await_hits(0);
  int taken = 0;
  const auto key_hit = [&](const std::vector<const char*>& values) {
    press("MEAS_HIT");
    await("inputscreen");
    for (std::size_t i = 0; i < values.size(); ++i) fill("aKEYIN-" + std::to_string(i), values[i]);
    press("aOK");
    await_hits(++taken);
  };
  key_hit({"8", "0", "0", "1", "0", "0"});
  press("MEAS_MOVE");
  await_hits(1);
  press("MEAS_HIT");
  await("inputscreen");
  press("aESC");
  await("msg_manage");
  press("msgOK");
  await_hits(1);
  key_hit({"0", "8", "0", "0", "1", "0"});
  key_hit({"-8", "0", "0", "-1", "0", "0"});
  key_hit({"0", "-8", "0", "0", "-1", "0"});
  press("MEAS_OK");
  EXPECT_THAT(learned(), ContainsRegex("CIRCLE;XY_PLANE\nMANUAL/HITS;4\nDONE/;\nWIDE = 16[.0]*\n"));
}

TEST_F(MeasureScreen, ARefusedTypedHitKeepsItsOtherValues) {
  set_setting(setting::kMoveMode, 1);
  write_macro("LEARN.MAC", "P = MACRO/POINT;\n");
  learn_at_desk();
  await_hits(0);
  press("MEAS_HIT");
  await("inputscreen");
  for (const auto& [field, text] : {std::pair{1, "2"}, {2, "5"}, {5, "-1"}})
    fill("aKEYIN-" + std::to_string(field), text);
  press("aOK");  // without X
  await("inputscreen");
  fill("aKEYIN-0", "8,5");
  press("aOK");
  await("arg_popup", "no comma");
  fill("fdkeybd-0", "8.5");
  press("argOK");
  await_hits(1);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("MEASURE/;8.5,2,5,,,-1,0\n"));
}

TEST_F(MeasureScreen, HitsAreCalculatedOrRecalledAndTakenBack) {
  set_setting(setting::kMoveMode, 1);
  write_macro("LEARN.MAC", "A = DEFINE/POINT; 5, 6, 7\nHOLE = MACRO/CIRCLE;\nWIDE = %HOLE_D\n");
  learn_at_desk();
  await_hits(0);
  press("MEAS_RECALL");
  await("inputscreen");
  press("aMULTIPLE");
  press("aOK");
  await_hits(1);
  press("MEAS_CLEAR");
  await_hits(0);
  press("measOFFLINE");
  press("measOFFLINE");
  press("MEAS_HIT");
  await("inputscreen");
  press("aSELECT-0-3");
  press("aOK");
  await("arg_popup");
  for (const auto& [field, text] : {std::pair{1, "0"}, {2, "0"}, {3, "0"}, {7, "30"}, {9, "5"}})
    fill("fdkeybd-" + std::to_string(field), text);
  press("argOK");
  await_hits(5);
  press("MEAS_CLEAR");
  await_hits(4);
  press("MEAS_MOVE");
  await("arg_popup", "MOVE/PROBE");  // no probe stands anywhere
  press("argESC");
  await("msg_manage");
  press("msgOK");
  await_hits(4);
  press("MEAS_OK");
  EXPECT_THAT(learned(), AllOf(Not(HasSubstr("RECALL")),
                               ContainsRegex("MEASURE/;[^\n]*\nDONE/;\nWIDE = 30[.0]*\n")));
}

TEST_F(MeasureScreen, AtADeskErrorsArePlayedAndTheCountersHaveAWindowScreenshot) {
  write_macro("LEARN.MAC", "P = MACRO/POINT;\n");
  learn_at_desk();
  await_hits(0);
  press("measPROBECOMP");
  await_sight("measWKPLAN");
  press("measWKPLANRECALL");
  await("recall_entry");
  press("recallOK");
  await_hits(0);
  press("measOFFLINE");
  press("MEAS_HIT");  // a random one
  await_hits(1);
  await_sight("measPROBECOMP", false);
  hands.strike_key("measFORM", "F1");
  await_sight("counterFORM");
  picture("counter-window");
  press("counterOK");
  await_sight("counterFORM", false);
  hands.strike_key("measFORM", "F9");
  await_sight("POINT NOT FOUND");
  picture("played-error");
  press_until_seen("OK", "msgeOK");
  await("msge_manage");
  press("msgeOK");
  await_hits(1);
  press_until_seen("MEAS_OK", "measFORM", false);
  EXPECT_THAT(learned(), ContainsRegex("P = GEOM/POINT;VECTOR,[A-Z_]+\nMANUAL/HITS;1\n"));
}

TEST_F(MeasureScreen, ATipIsQualifiedAndAGivenUpOneEndsItsQualificationScreenshot) {
  const std::vector<std::string> sphere = {"100 100 90  0 0 -1", "130 100 60  -1 0 0",
                                           "100 130 60  0 -1 0", "70 100 60  1 0 0",
                                           "100 70 60  0 1 0"};
  measure("QUALIFY/SETUP; 25, 0, 0, 0\n%NEW = MACRO/NEW_TIP;\n",
          "reference 100 100 60 12.5\nprobe 3.98\n");
  for (int pass = 0; pass < 2; ++pass) {  // a tip that is qualified again keeps its name
    fill("measLABEL", "BALL");
    touch_all(sphere);
    press("MEAS_OK");
    EXPECT_THAT(await("msg_manage"), HasSubstr("3.98"));
    picture("tip-qualified");
    press("msgAUX");  // the next tip
    await_hits(0);
  }
  ASSERT_EQ(GetAttachedSys(0), 0);
  ASSERT_EQ(cv()->volcomp_switch, 0);
  touch_all({sphere[0]});
  press("MEAS_ESC");
  await("msg_manage");
  press("msgOK");
  await_sight("measFORM", false);
  EXPECT_NE(cv()->tip.data.rbyteoffset, -1) << "hits would stay uncompensated";
  const std::string text = learned();
  EXPECT_THAT(text, HasSubstr("= QUALIFY/NEW_TIP;\nMANUAL/HITS;5\nDONE/;\nENDOF"));
}

TEST_F(MeasureScreen, ARecognisedFeatureNamesItsPlaneAndEndsOnTheResultsScreen) {
  measure("TOP = MACRO/PLANE;\n%NEW = MACRO/AFR;\n");
  touch_all({"10 10 5  0 0 -1", "90 10 5  0 0 -1", "90 70 5  0 0 -1"});
  at_machine("done\n");  // one hit less than it asks for
  await_hits(0);
  touch_all(kBore);
  press("MEAS_OK");
  await("AFRManage");
  fill("afrNAME", "top");
  press("afrOK");
  await("msge_manage", "TOP\nAnother feature has this name already");
  press("msgeESC");
  fill("afrNAME", "cir1");
  press("afrREPORT");  // the results screen
  press("afrOK");
  await("res_entry");
  press("resOK");
  EXPECT_THAT(learned(), HasSubstr("CIR1 = GEOM/CIRCLE;TOP\nMANUAL/HITS;4\nDONE/;"));
}

TEST_F(MeasureScreen, FeaturesAreRecognisedUntilCancelAndRunAgainScreenshot) {
  measure("%NEW = MACRO/AFR;\n");
  at_machine("done\n");
  await("msge_manage", "too few");
  press("msgeOK");
  await_hits(0);
  touch_all({kBore[0], kBore[1]});
  press("MEAS_OK");
  EXPECT_THAT(await("AFRManage"), testing::AnyOf("PNT1 LIN1", "LIN1 PNT1"));
  press("afrRETRY");
  await_hits(0);
  touch_all({kBore[0], kBore[1], kBore[2], kBore[3], "50 40 -7  1 1 0", "50 40 -7  -1 1 0"});
  press("MEAS_OK");
  EXPECT_THAT(await("AFRManage"), StartsWith("CIR1 "));
  picture("recognition");
  press("afrDEVICE");
  fill("afrKEYIN0", "xd");
  fill("afrNAME", "hole");
  press("afrOK");
  await_hits(0);                                    // the next one
  press_until_seen("MEAS_ESC", "measFORM", false);  // there is nothing to throw away
  EXPECT_THAT(learned(), HasSubstr("HOLE = GEOM/CIRCLE;XY_PLANE\nMANUAL/HITS;6\nDONE/;\n"
                                   "REPORT/FEATURE;HOLE,XD,,SCREEN\nENDOF"));
  tell_machine("place 3 -2 0\n");
  run_learned();
  touch_in_run({kBore[0], kBore[1], kBore[2], kBore[3], kBore[0], kBore[1]});
  await("PPVScreen", "53.000");
}

}  // namespace
}  // namespace qt7::test
