// Where a run goes between what was measured by hand, and from there on.
#include "qt7/foundation/run_flags.h"
#include "qt7/link/rack/tool_rack.h"
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;

const std::vector<std::string> kBore = {"50 40 -5  1 0 0", "50 40 -5  0 1 0", "50 40 -5  -1 0 0",
                                        "50 40 -5  0 -1 0"};
// Bores in its front, back and top, and a boss between those in front.
constexpr const char* kBlock =
    "block 0 0 -50  200 100 0\ncut cylinder 50 -1 -12  0 1 0  8 25\n"
    "cut cylinder 130 -1 -12  0 1 0  8 25\ncut cylinder 50 101 -12  0 -1 0  8 25\n"
    "cut cylinder 50 50 1  0 0 -1  8 25\ncut cylinder 150 50 1  0 0 -1  8 25\n"
    "cylinder 90 0 -12  0 -1 0  8 15\n";
const Places kFront = {"50 8 -12  1 0 0", "50 8 -12  0 0 1", "50 8 -12  -1 0 0",
                       "50 8 -12  0 0 -1"},
             kBack = {"50 92 -12  1 0 0", "50 92 -12  0 0 1", "50 92 -12  -1 0 0",
                      "50 92 -12  0 0 -1"},
             kTop = {"150 50 -8  1 0 0", "150 50 -8  0 1 0", "150 50 -8  -1 0 0",
                     "150 50 -8  0 -1 0"},
             kNearTop = {"50 50 -8  1 0 0", "50 50 -8  0 1 0", "50 50 -8  -1 0 0",
                         "50 50 -8  0 -1 0"};

class LearnedWays : public LearnSitting {
 protected:
  void measure_by_hand(const std::string& macro, const std::string& part = kPlate,
                       const std::string& script = "") {
    set_setting(setting::kDccMode, 0);
    write_macro("LEARN.MAC", macro);
    start_with_part(part, script);
    begin_learning();
    await_hits(0);
  }
  std::string learned() { return std::regex_replace(end_learning(), std::regex("([;,]) "), "$1"); }
  void measure_circle(const Places& touches, const char* macro = "ME_CIRCLE",
                      const char* asks = "point_manage") {
    has_keyboard = false;
    choose(kMeasuring, macro, "autoESC");
    await(asks);
    press("autoAUTOOFF");
    await_hits(0);
    touch_all(touches);
    press("MEAS_OK");
    await("res_entry");
    press("resOK");
    await_sight("resOK", false);
  }
  void show_circle(const Places& touches) {
    has_keyboard = false;
    choose(kMeasuring, "ME_CIRCLE", "autoESC");
    show_the_machine(touches);
    press("autoOK"), let_it_measure();
  }
  void throw_away(const char* cancel) {
    press(cancel), await("msg_manage"), press("msgOK"), await_sight(cancel, false);
  }
  // After a failure of the typed bore in the front.
  void expect_to_succeed_from_in_front() {
    await("arg_popup"), press("argOK");
    await("exec_manage"), press("autoEXEC");
    await("keyboard", "OK");
    learn("DONE/;");
    EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-20,40\nMOVE/PROBE;50,-20,-12\n"
                                     "B = GEOM/CIRCLE;"));
  }
  void jog_along(const Places& way) {
    for (const std::string& place : way) jog(place);
  }
  // Where the probe was meanwhile, it isn't told.
  void touch_while_window_sleeps(const std::string& where) {
    kill(program, SIGSTOP);
    tell_machine("touch part " + where + "\n");
    jog("50 8 -12");
    kill(program, SIGCONT);
  }
  void go_to_block(const std::string& number) {
    fill("bNUMBER2", number), strike("bNUMBER2", "Return"), await("block_entry()", number);
  }
  void insert_behind(const std::string& block) {
    go_to_block(block);
    press_until_seen("bINSERT", "xappendCONTINUE"), await("AppendScreen");
    press("xappendCONTINUE"), await("ContinueLearn");
  }
  void edit_program_of_two_bores() {
    learn_at_machine(kBlock);
    jog("50 -20 -12");
    learn("MOVE/PROBE; 50, -20, -12");
    measure_circle(kFront);
    jog_along({"50 -20 -12", "50 -20 40", "150 50 40"});
    measure_circle(kTop);
    jog("150 50 40");
    choose(kFlow, "FL_RUN", "xappendEDITBLOCK");
    press("xappendEDITBLOCK"), await("block_entry()");
  }
  // What would wait can't be written.
  void fail_to_insert_behind(const std::string& block) {
    const std::filesystem::path rest = tree("/u/tmp/Dtail0");
    std::filesystem::create_directories(rest / "in_its_way");
    go_to_block(block);
    press("bINSERT"), await("msge_manage", "can't begin"), press("msgeOK");
    await_sight("msgeOK", false);
    std::filesystem::remove_all(rest);
  }
  // Another in the top, above which the probe is left.
  void insert_bore_behind(const std::string& block) {
    edit_program_of_two_bores();
    fail_to_insert_behind(block);
    insert_behind(block);
    jog("50 50 40");
    measure_circle(kNearTop);
    jog("50 50 40");
  }
  void append_to_stored_program() {
    write_macro("LEARN.MAC", "! nothing\n");
    start_with_part(kBlock);
    request_learning(
        "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 50, -20, -12\n"
        "A = GEOM/CIRCLE; ZX_PLANE, INNER, 4, 50, 8, -12, 16\nDONE/;\n"
        "MOVE/PROBE; 50, -20, -12\nMOVE/PROBE; 50, -20, 40\nV = 1\n",
        true);
    await("AppendScreen");
  }
};

// As the joystick has, also when a touch lies on the opposite side.
TEST_F(LearnedWays, ARunGoesAroundWhatWasTouchedFromOutside) {
  measure_by_hand(
      "MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/CYLINDER;\nC = MACRO/SPHERE;\n",
      "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\nsphere 120 40 40 12\n"
      "cylinder 120 40 0  0 0 1  4 30\n");
  const Places boss = {"80 40 10  -1 0 0", "50 70 10  0 -1 0", "20 40 10  1 0 0",
                       "50 10 10  0 1 0"};
  const struct {
    const char* above;
    Places touches;
  } features[] = {{"50 40 50", boss},
                  {"80 40 40",
                   {boss[0], boss[2], boss[1], boss[3], "80 40 20  -1 0 0", "50 10 20  0 1 0",
                    "20 40 20  1 0 0", "50 70 20  0 -1 0"}},
                  {"120 40 70",
                   {"120 40 70  0 0 -1", "150 40 40  -1 0 0", "90 40 40  1 0 0",
                    "120 70 40  0 -1 0", "120 10 40  0 1 0"}}};
  for (const auto& [above, touches] : features) {
    if (&touches != &features[0].touches) await_hits(0);
    at_machine("jog " + std::string(above) + "\n");
    at_machine("print\n");
    await_hits(0), await_hits(0);
    touch_all(touches);
    press("MEAS_OK");
  }
  EXPECT_THAT(learned(),
              HasSubstr("MOVE/PROBE;50,40,50\nA = GEOM/CIRCLE;XY_PLANE\nMOVE/PROBE;64.54,40,50\n"
                        "MEASURE/;62,40,10,-1,0,0\nMOVE/PROBE;62.592,47.27,10\n"
                        "MOVE/PROBE;57.27,52.592,10\nMEASURE/;50,52,10,0,-1,0\n"));
  run_with("FILE/WRITE; SCREEN, \"%.2f %.2f %.2f.\", A.D, B.D, C.D\n");
  await_text("20.00 20.00 24.00.");
}

// Straight from each to the next it would go through one of them.
TEST_F(LearnedWays, ARunFindsItsWayFromOneFeatureToTheNext) {
  leans = true;
  measure_by_hand(
      "MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/CIRCLE;\nC = MACRO/CIRCLE;\n"
      "D = MACRO/CIRCLE;\nE = MACRO/POINT;\nF = MACRO/POINT;\n",
      "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\ncylinder 50 110 0  0 0 1  10 30\n"
      "bore 120 40 0  0 0 -1  10  25\nbore 120 110 0  0 0 -1  10  25\n"
      "block 200 50 0  210 100 30\n");
  const Places features[] = {
      {"80 40 10  -1 0 0", "50 70 10  0 -1 0", "20 40 10  1 0 0", "50 10 10  0 1 0"},
      {"50 140 10  0 -1 0", "80 110 10  -1 0 0", "50 80 10  0 1 0", "20 110 10  1 0 0"},
      {"120 40 -5  1 0 0", "120 40 -5  0 1 0", "120 40 -5  -1 0 0", "120 40 -5  0 -1 0"},
      {"120 110 -5  1 0 0", "120 110 -5  0 1 0", "120 110 -5  -1 0 0", "120 110 -5  0 -1 0"},
      {"180 75 10  1 0 0"},
      {"230 75 10  -1 0 0"}};
  for (const Places& touches : features) {
    if (&touches != features) await_hits(0);
    if (touches[0].starts_with("120")) jog("120 75 20");
    if (touches[0].starts_with("230")) jog("205 75 50");
    if (touches.size() == 1 && touches[0].starts_with("180")) {
      at_machine("jog 180 75 50\n");
      at_machine("print\n");
      await_hits(0), await_hits(0);
    }
    touch_all(touches);
    press("MEAS_OK");
  }
  end_learning();
  tell_machine("jog 120 20 40\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f %.1f %.1f %.1f %.1f.\", A.D, B.D, C.D, D.D, F.X - E.X\n");
  await_text("20.0 20.0 20.0 20.0 10.0.");
}

// Over the boss that stands between the two bores. A move was learned for its height.
TEST_F(LearnedWays, ARunGoesAsHighAsTheOperatorWentFromOneFeatureToTheNext) {
  measure_by_hand(
      "MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/CIRCLE;\n",
      std::string(kPlate) + "bore 130 40 0  0 0 -1  8  25\ncylinder 90 40 0  0 0 1  10 30\n");
  jog("20 20 20");
  at_machine("print\n");
  await_hits(0), await_hits(0);
  jog("20 20 80");
  touch_all(kBore);
  press("MEAS_OK");
  await_hits(0);
  jog("90 40 45");
  touch_all({"130 40 -5  1 0 0", "130 40 -5  0 1 0", "130 40 -5  -1 0 0", "130 40 -5  0 -1 0"});
  press("MEAS_OK");
  end_learning();
  tell_machine("jog 50 40 20\n");
  run_with("FILE/WRITE; SCREEN, \"%.2f %.2f.\", A.D, B.D\n");
  await_text("20.00 16.00.");
}

TEST_F(LearnedWays, WhoseRunWouldGoThroughTheWallOfABoreIsAskedForMovesScreenshot) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/CIRCLE;\n",
                  std::string(kPlate) + "bore 100 40 0  0 0 -1  10  25\n");
  touch_all(kBore);
  press("MEAS_OK");
  await_hits(0);
  const Places next = {"100 40 -5  1 0 0", "100 40 -5  0 1 0", "100 40 -5  -1 0 0"};
  touch_all(next);
  at_machine("done\n");
  await("msge_manage", "through what was touched before");
  picture("no-way");
  press("msgeAUX");
  await_hits(0);
  for (const char* place : {"50 40 20", "100 40 20"}) {
    at_machine("jog " + std::string(place) + "\n");
    at_machine("print\n");
    await("measure"), await("measure");
  }
  touch_all(next);
  at_machine("done\n");
  await_sight("measFORM", false);
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,40,20\nB = GEOM/CIRCLE;XY_PLANE\n"
                                   "MOVE/PROBE;100,40,20\nMEASURE/;108,40,-5,1,0,0\n"));
}

// The clamp between them is higher than both, and no hand lifts or lowers a probe quite straight.
TEST_F(LearnedWays, ARunGoesAsHighAsAHandThatHasLeanedOverTheBosses) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/CIRCLE;\n",
                  "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\n"
                  "cylinder 100 40 0  0 0 1  10 60\ncylinder 150 40 0  0 0 1  10 30\n");
  jog("50 70 10");
  touch_all({"50 70 10  0 -1 0", "20 40 10  1 0 0", "50 10 10  0 1 0", "80 40 10  -1 0 0"});
  press("MEAS_OK");
  await_hits(0);
  jog_along({"59 40 80", "157 40 80"});
  touch_all({"180 40 10  -1 0 0", "150 70 10  0 -1 0", "120 40 10  1 0 0", "150 10 10  0 1 0"});
  press("MEAS_OK");
  learned();
  tell_machine("jog 50 70 10\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f %.1f.\", A.D, B.D\n");
  await_text("20.0 20.0.");
}

// Close to the boss, and around a pin that nobody has touched.
TEST_F(LearnedWays, ARunGoesPastTheSideOfABossAsTheOperatorDid) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/POINT;\n",
                  "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\n"
                  "cylinder 100 60 0  0 0 1  8 60\n");
  jog("80 40 10");
  touch_all({"80 40 10  -1 0 0", "50 10 10  0 1 0", "20 40 10  1 0 0", "50 58 10  0 -1 0"});
  press("MEAS_OK"), await_hits(0);
  jog_along({"100 30 10", "150 60 10"});
  touch_all({"150 60 10  0 0 -1"});
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;100,30,10\nMEASURE/;150,60,"));
}

// He touches it the other way round.
TEST_F(LearnedWays, ARunGoesUpFromWhereverTheNextOperatorHasTouchedScreenshot) {
  measure_by_hand(
      "SETUP/MEASUREMENT; MANUAL\nA = MACRO/CIRCLE;\n"
      "SETUP/MEASUREMENT; DCC\nB = MACRO/CIRCLE;\n",
      "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\nbore 120 40 0  0 0 -1  10  25\n");
  const Places hub = {"20 40 10  1 0 0", "50 10 10  0 1 0", "50 70 10  0 -1 0", "80 40 10  -1 0 0"};
  touch_all(hub);
  press("MEAS_OK");
  await_hits(0);
  jog_along({"80 40 60", "120 40 60"});
  touch_all({"120 40 -5  1 0 0", "120 40 -5  0 1 0", "120 40 -5  -1 0 0", "120 40 -5  0 -1 0"});
  press("MEAS_OK");
  EXPECT_THAT(learned(),
              HasSubstr("DCC,AUTO_OFF\nMOVE/RELATIVE;0,0,50\nMOVE/PROBE;80,40,60\nB = "));
  run_with("FILE/WRITE; SCREEN, \"%.1f %.1f.\", A.D, B.D\n");
  await("MeasureScreen");
  for (const std::string& where : Places(hub.rbegin(), hub.rend())) touch(where);
  await("PauseScreen", "Next place:  X 80.000  Y 40.000  Z 60.000");
  picture("first-up");
  press("xpauseOK");
  await_text("20.0 20.0.");
}

TEST_F(LearnedWays, ARunGoesUpFromTouchesByHandBeforeItTurnsTheHead) {
  set_setting(setting::kMotorWrist, 1);
  measure_by_hand("SETUP/MEASUREMENT; MANUAL\nA = MACRO/CIRCLE;\nSETUP/MEASUREMENT; DCC\n",
                  "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\n");
  touch_all({"20 40 10  1 0 0", "50 10 10  0 1 0", "50 70 10  0 -1 0", "80 40 10  -1 0 0"});
  press("MEAS_OK");
  await_sight("measFORM", false);
  jog_along({"80 40 60"});
  key_in("MOVE/WRIST; 15, 30");
  await("keyboard", "OK");
  EXPECT_THAT(learned(),
              HasSubstr("MOVE/RELATIVE;0,0,50\nMOVE/PROBE;80,40,60\nMOVE/WRIST;15,30\n"));
}

TEST_F(LearnedWays, BehindAStoredProgramOfTouchesByHandARunGoesUpToo) {
  write_macro("LEARN.MAC", "! nothing\n");
  start_with_part("plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\n");
  request_learning(
      "SETUP/MEASUREMENT; MANUAL\nA = GEOM/CIRCLE;\nMANUAL/HITS; 3\nDONE/;\n"
      "SETUP/MEASUREMENT; DCC\n",
      true);
  await("AppendScreen"), press("xappendRESTART");
  await("msge_manage"), press("msgeOK");
  await("MeasureScreen");
  for (const char* where : {"50 10 10  0 1 0", "50 70 10  0 -1 0", "80 40 10  -1 0 0"})
    touch(where);
  await("AppendScreen"), press("xappendCONTINUE");
  await("ContinueLearn");
  jog_along({"80 40 60", "120 40 60"});
  learn("MOVE/PROBE; 120, 40, 20");
  EXPECT_THAT(learned(), HasSubstr("MOVE/RELATIVE;0,0,50\nMOVE/PROBE;80,40,60\n"));
}

// That is the first place in the next feature.
TEST_F(LearnedWays, WhoIsAskedAboutTheWayUpReadsWhereItGoesFromThere) {
  start_with_part(kBlock);
  execute(
      "MOVE/CONFIRM; ALWAYS, ALWAYS\nMOVE/RELATIVE; 0, 0, 20\nA = GEOM/POINT; YES\n"
      "MOVE/PROBE; 50, 80, 90\nMEASURE/; 50, 80, 2, 0, 0, -1\nDONE/;\n");
  await("PauseScreen", "Next place:  X 50.000  Y 80.000  Z 90.000");
}

// Up there is the part.
TEST_F(LearnedWays, ARunLeavesASideBoreAlongItsAxisWhereverTheNextOperatorHasTouched) {
  measure_by_hand(
      "MOVE/CONFIRM; NEVER, NEVER\nSETUP/MEASUREMENT; MANUAL\nA = MACRO/CIRCLE; ZX_PLANE\n"
      "SETUP/MEASUREMENT; DCC\nB = MACRO/CIRCLE;\n",
      kBlock);
  jog("50 -20 -12");
  touch_all(kFront);
  press("MEAS_OK"), await_hits(0);
  jog_along({"50 -20 -12", "50 -20 40", "150 50 40"});
  touch_all(kTop);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("MOVE/RELATIVE;0,-28,0\nMOVE/PROBE;50,-20,"));
}

// The part lies in a fixture, so nothing is touched by hand.
TEST_F(LearnedWays, AProgramThatBeginsByItselfComesAsTheOperatorDid) {
  learn_at_machine(kBlock);
  jog_along({"150 50 40", "50 -20 40", "50 -20 -12"});
  key_in("A = GEOM/CIRCLE; ZX_PLANE, INNER, 4, 50, 8, -12, 16");
  await("exec_manage"), press("autoEXEC");
  await("keyboard", "OK");
  learn("DONE/;");
  jog_along({"50 -20 -12", "50 -20 40", "150 50 40"});
  EXPECT_THAT(learned(),
              HasSubstr("MOVE/PROBE;50,-20,40\nMOVE/PROBE;50,-20,-12\nA = GEOM/CIRCLE;"));
}

// The probe stands there, and the next feature is measured from there.
TEST_F(LearnedWays, TheWayToAFeatureStaysWhenItsHitsAreThrownAway) {
  measure_by_hand("HOLE = MACRO/CIRCLE;\n");
  const auto learn_move = [this](const char* place) {
    at_machine("jog " + std::string(place) + "\n");
    at_machine("print\n");
    await("measure"), await("measure");
  };
  learn_move("20 20 20");
  press("MEAS_RESET");
  await("msg_manage");
  press("msgOK");
  await_hits(0);
  press("MEAS_MOVE");
  await("move_manage");
  jog("50 40 20");
  press("autoOK");
  await_hits(0);
  jog("50 40 -5");
  touch_all({kBore[0]});
  learn_move("50 40 -5");
  press("MEAS_ESC");
  await("msg_manage");
  press("msgOK");
  await_sight("measFORM", false);
  jog("50 40 20");
  EXPECT_THAT(learned(), HasSubstr("3\nMOVE/PROBE;20,20,20\nMOVE/PROBE;50,40,20\nENDOF"));
}

TEST_F(LearnedWays, TheWayToAFeatureStaysWhenItsResultIsThrownAway) {
  measure_by_hand("HOLE = MACRO/CIRCLE;\nMACRO/REPORT; HOLE, D\n");
  for (const char* place : {"20 20 20", "50 40 20", "50 40 -5"}) {
    jog(place);
    at_machine("print\n");
    await_hits(0), await_hits(0);
  }
  touch_all(kBore);
  press("MEAS_OK");
  await("res_entry");
  press("resESC");
  await("msg_manage");
  press("msgOK");
  await_sight("resESC", false);
  EXPECT_THAT(learned(), HasSubstr("3\nMOVE/PROBE;20,20,20\nMOVE/PROBE;50,40,20\n"
                                   "MOVE/PROBE;50,40,-5\nENDOF"));
}

// A tip that points sideways gets into bores that no way from above leads to.
TEST_F(LearnedWays, ARunGoesAsTheOperatorWentWhereNoOtherWayIsKnown) {
  measure_by_hand(
      "MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE; ZX_PLANE\nB = MACRO/CIRCLE; ZX_PLANE\n"
      "C = MACRO/CIRCLE;\nD = MACRO/CIRCLE; ZX_PLANE\nE = MACRO/POINT;\nF = MACRO/POINT;\n",
      kBlock);
  const struct {
    Places way, touches;
  } features[] = {
      {{"50 -20 -12"}, kFront},
      {{"50 -20 -12", "50 -40 -12", "130 -40 -12"},
       {"130 8 -12  1 0 0", "130 8 -12  0 0 1", "130 8 -12  -1 0 0", "130 8 -12  0 0 -1"}},
      {{"130 -20 -12", "130 -20 40", "150 50 40"}, kTop},
      {{"150 50 40", "50 130 40", "50 130 -12"}, kBack},
      {{"50 130 -12", "190 130 -12"}, {"190 110 -12  0 -1 0"}},
      {{"190 120 -12", "230 120 -12", "230 50 -12"}, {"210 50 -12  -1 0 0"}}};
  for (const auto& [way, touches] : features) {
    if (&touches != &features[0].touches) await_hits(0);
    jog_along(way);
    touch_all(touches);
    press("MEAS_OK");
  }
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-40,-15.46\nB = GEOM/CIRCLE;ZX_PLANE\n"
                                   "MOVE/PROBE;133.46,-40,-12\nMEASURE/;136,8,-12,1,0,0\n"));
  tell_machine("jog 50 -20 -12\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f %.1f %.1f %.1f %.1f.\", A.D, B.D, C.D, D.D, F.X\n");
  await_text("16.0 16.0 16.0 16.0 200.0.");
}

// Two bores that lie on one axis, and two faces that the hand has passed at another height.
TEST_F(LearnedWays, ARunDoesNotCutThroughThePartToItsOtherSide) {
  measure_by_hand(
      "MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE; ZX_PLANE\nB = MACRO/CIRCLE; ZX_PLANE\n"
      "C = MACRO/POINT;\nD = MACRO/POINT;\n",
      kBlock);
  const struct {
    Places way, touches;
  } features[] = {
      {{"50 -20 -12"}, kFront},
      {{"50 -20 -12", "50 -40 -12", "230 -40 -12", "230 130 -12", "50 130 -12"}, kBack},
      {{"50 130 -12", "150 130 -30"}, {"150 110 -30  0 -1 0"}},
      {{"150 130 -30", "230 130 -15", "230 -40 -15", "150 -40 -15"}, {"150 -10 -30  0 1 0"}}};
  for (const auto& [way, touches] : features) {
    if (&touches != &features[0].touches) await_hits(0);
    jog_along(way);
    touch_all(touches);
    press("MEAS_OK");
  }
  end_learning();
  tell_machine("jog 50 -20 -12\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f %.1f %.1f.\", A.D, B.D, C.Y - D.Y\n");
  await_text("16.0 16.0 100.0.");
}

// A boss that nobody has touched, between two points at one height.
TEST_F(LearnedWays, ARunGoesOverWhatTheOperatorWentOver) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/POINT;\nB = MACRO/POINT;\n",
                  "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\n");
  touch_all({"20 40 10  0 0 -1"});
  press("MEAS_OK");
  await_hits(0);
  jog_along({"20 40 50", "80 40 50"});
  touch_all({"80 40 10  0 0 -1"});
  press("MEAS_OK");
  await_sight("measFORM", false);
  jog_along({"80 40 50", "20 40 50", "20 40 20"});
  learn("MOVE/PROBE; 20, 40, 15");
  end_learning();
  tell_machine("jog 20 40 20\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f %.1f.\", A.X, B.X\n");
  await_text("20.0 80.0.");
}

// The face on which it stands wasn't touched: around it lies the part, too.
TEST_F(LearnedWays, ARunComesToABossInASideFaceAsTheOperatorDidAndLeavesItSo) {
  learn_at_machine(kBlock);
  jog("50 50 20");
  measure_circle({"50 50 -8  1 0 0", "50 50 -8  0 1 0", "50 50 -8  -1 0 0", "50 50 -8  0 -1 0"});
  jog_along({"50 50 50", "90 -40 50", "90 -40 -12", "112 -40 -12", "112 -8 -12"});
  measure_circle(
      {"112 -8 -12  -1 0 0", "90 -8 12  0 0 -1", "68 -8 -12  1 0 0", "90 -8 -36  0 0 1"});
  jog_along({"90 -8 -36", "90 -40 -36", "90 -40 50", "50 50 50"});
  key_in("B = GEOM/CIRCLE; XY_PLANE, INNER, 4, 50, 50, -8, 16");
  await("exec_manage"), press("autoEXEC");
  await("keyboard", "OK");
  learn("DONE/;");
  EXPECT_THAT(learned(), AllOf(HasSubstr("MOVE/PROBE;50,46.54,50\nMOVE/PROBE;90,-40,50\n"
                                         "MOVE/PROBE;90,-40,-12\nMOVE/PROBE;112,-40,-12\n"
                                         "CIR2 = GEOM/CIRCLE;ZX_PLANE\nMOVE/PROBE;112,-8,-12\n"),
                               HasSubstr("MOVE/PROBE;90,-8,-36\nMOVE/PROBE;90,-40,-36\n"
                                         "MOVE/PROBE;90,-40,50\nMOVE/PROBE;50,50,50\nB = ")));
}

// Else it would drive to the touches, without measuring.
TEST_F(LearnedWays, ARunKeepsOutOfABoreWhoseHitsWereThrownAway) {
  measure_by_hand("A = MACRO/CIRCLE; ZX_PLANE\nB = MACRO/CIRCLE; ZX_PLANE\n", kBlock);
  jog("50 -20 -12");
  touch_all(kFront);
  press("MEAS_OK");
  await_hits(0);
  jog_along({"50 -20 -12", "50 -40 -12", "130 -40 -12"});
  touch_all({"130 8 -12  1 0 0", "130 8 -12  0 0 1"});
  press("MEAS_RESET");
  await("msg_manage");
  press("msgOK");
  await_hits(0);
  jog_along({"130 8 -12", "130 -39 -12", "230 -40 -12", "230 130 -12", "50 130 -12"});
  touch_all(kBack);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-40,-15.46\nMOVE/PROBE;130,-40,-12\n"
                                   "MOVE/PROBE;230,-40,-12\nMOVE/PROBE;230,130,-12\n"));
}

// The hand has left the face aslant.
TEST_F(LearnedWays, ARunKeepsAwayFromATouchThatWasThrownAway) {
  measure_by_hand("A = MACRO/CIRCLE;\nB = MACRO/CIRCLE;\n", kBlock);
  jog("50 50 20");
  touch_all(kNearTop);
  press("MEAS_OK");
  await_hits(0);
  jog_along({"50 50 30", "100 80 30", "100 80 2.1"});
  touch_all({"100 80 2.1  0 0 -1"});
  press("MEAS_RESET"), await("msg_manage"), press("msgOK");
  await_hits(0);
  jog("150 50 10");
  touch_all(kTop);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("\nMOVE/PROBE;100,80,30\nMOVE/PROBE;100,80,5.1\nB = "));
}

// The probe is in its bore, and not in the last one, from which a way was learned.
TEST_F(LearnedWays, AFeatureThatIsMeasuredAgainBeginsAboveItselfScreenshot) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/CIRCLE;\n", kBlock,
                  "touch 7: miss");
  jog("50 50 20");
  touch_all({"50 50 -8  1 0 0", "50 50 -8  0 1 0", "50 50 -8  -1 0 0", "50 50 -8  0 -1 0"});
  press("MEAS_OK");
  await_hits(0);
  jog_along({"50 50 20", "150 50 20"});
  touch_all(kTop);
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("\nMOVE/PROBE;50,46.54,20\nB = GEOM/CIRCLE;XY_PLANE\n"
                                   "MOVE/PROBE;153.46,50,20\nMEASURE/;156,50,-8,1,0,0\n"));
  tell_machine("jog 50 50 20\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f.\", B.D\n");
  await("ErrorRecScreen"), press("xerrRETRYFEAT");
  await("msge_manage", "back the way it came");
  picture("measure-again");
  press("msgeOK");
  await_text("16.0.");
}

// From the boss's other side.
TEST_F(LearnedWays, ABossThatIsMeasuredAgainIsGoneOver) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\n",
                  "plane 0 0 0  0 0 1\ncylinder 50 40 0  0 0 1  10 30\n", "touch 3: miss");
  at_machine("jog 50 40 50\n");
  at_machine("print\n");
  await_hits(0), await_hits(0);
  touch_all({"80 40 10  -1 0 0", "50 70 10  0 -1 0", "20 40 10  1 0 0", "50 10 10  0 1 0"});
  press("MEAS_OK");
  learned();
  tell_machine("jog 50 40 50\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f.\", A.D\n");
  await("ErrorRecScreen"), press("xerrRETRYFEAT");
  await("msge_manage", "back the way it came"), press("msgeOK");
  await_text("20.0.");
}

TEST_F(LearnedWays, ARunLeavesABoreBeforeItMovesOrTurnsScreenshot) {
  set_setting(setting::kMotorWrist, 1);
  measure_by_hand(
      "MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE; ZX_PLANE\nB = MACRO/CIRCLE;\n"
      "C = MACRO/CIRCLE; ZX_PLANE\n",
      kBlock);
  jog("50 -20 -12");
  touch_all(kFront);
  press("MEAS_OK");
  await_hits(0);
  jog_along({"50 -20 -12", "50 -20 40", "100 50 40"});
  at_machine("print\n");
  await_hits(0), await_hits(0);
  touch_all(kTop);
  press("MEAS_OK");
  await_hits(0);
  jog_along({"150 50 40", "50 -20 40", "50 -20 -12"});
  touch_all(kFront);
  press("MEAS_OK");
  await_sight("measFORM", false);
  jog("100 20 30");  // nobody can have gone there like that
  key_in("MOVE/WRIST; 15, 30");
  await("msge_manage", "A run would go straight here");
  picture("straight-out");
  press("msgeESC");
  await("arg_popup");
  picture("again");
  jog_along({"50 8 -12", "50 -20 -12", "50 -20 30", "100 20 30"});
  press("argOK");
  await("keyboard", "OK");
  EXPECT_THAT(learned(), HasSubstr("DONE/;\nMOVE/PROBE;50,-20,-15.46\nMOVE/PROBE;50,-20,30\n"
                                   "MOVE/PROBE;100,20,30\nMOVE/WRIST;15,30\n"));
  tell_machine("jog 50 -20 -12\n");
  run_with("FILE/WRITE; SCREEN, \"%.1f %.1f %.1f.\", A.D, B.D, C.D\n");
  await_text("16.0 16.0 16.0.");
}

TEST_F(LearnedWays, TheMachineMeasuresFromWhereTheOperatorHasBroughtIt) {
  learn_at_machine(kBlock);
  jog("150 50 20");
  measure_circle(kTop);
  jog("150 50 30");
  key_in("B = GEOM/CIRCLE; XY_PLANE, INNER, 4, 50, 50, -8, 16");
  await("exec_manage");
  press("autoEXEC");
  await("keyboard", "OK");
  learn("DONE/;");
  jog("50 50 30");
  learn("MOVE/PROBE; 60, 60, 20");
  EXPECT_THAT(learned(), AllOf(HasSubstr("SCREEN\nMOVE/PROBE;150,50,30\nB = GEOM/CIRCLE;"),
                               HasSubstr("MOVE/PROBE;50,50,30\nMOVE/PROBE;60,60,20\n")));
}

TEST_F(LearnedWays, ARunLeavesTheBoreThatAMacroHasMeasured) {
  const std::string macro =
      "MOVE/PROBE; 150, 50, 20\nA = GEOM/CIRCLE; XY_PLANE, INNER, 4, 150, 50, -8, 16\nDONE/;\n";
  write_macro("LEARN.MAC", "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\n" + macro);
  learn_at_machine(kBlock);
  jog_along({"150 50 40", "50 50 40"});
  learn("MOVE/PROBE; 50, 50, 20");
  EXPECT_THAT(end_learning(),
              HasSubstr(macro + "MOVE/PROBE; 150, 46.54, 40\n"
                                "MOVE/PROBE; 50, 50, 40\nMOVE/PROBE; 50, 50, 20\n"));
}

// The stored program ends in a bore. It has run, so that is known.
TEST_F(LearnedWays, ARunLeavesTheFeatureBehindWhichLearningHasGoneOn) {
  const std::string stored =
      "MOVE/PROBE; 150, 50, 20\nA = GEOM/CIRCLE; XY_PLANE, INNER, 4, 150, 50, -8, 16\nDONE/;\n";
  write_macro("LEARN.MAC", "! nothing\n");
  start_with_part(kBlock);
  request_learning("MOVE/CONFIRM; NEVER, NEVER\n" + stored, true);
  await("AppendScreen"), press("xappendRESTART");
  await("msge_manage"), press("msgeOK");
  await("AppendScreen"), press("xappendCONTINUE");
  await("ContinueLearn");
  jog_along({"150 50 40", "50 50 40"});
  learn("MOVE/PROBE; 50, 50, 20");
  EXPECT_THAT(end_learning(), HasSubstr(stored + "MOVE/PROBE; 150, 46.54, 40\n"
                                                 "MOVE/PROBE; 50, 50, 40\n"));
}

// The last feature lies behind the insertion; learning goes on from there afterwards.
TEST_F(LearnedWays, AnInsertionIsNotLedOutOfTheLastFeature) {
  write_macro("LEARN.MAC",
              "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 50, -20, -12\n"
              "A = GEOM/CIRCLE; ZX_PLANE, INNER, 4, 50, 8, -12, 16\nDONE/;\n");
  learn_at_machine(kBlock);
  const auto go_on = [this](const char* button) {
    press(button), await("AppendScreen");
    press("xappendCONTINUE"), await("ContinueLearn");
  };
  choose(kFlow, "FL_RUN", "xappendEDITBLOCK");
  press("xappendEDITBLOCK"), await("block_entry()");
  press("bARROW0"), await("block_entry()");
  go_on("bINSERT");
  jog_along({"50 -20 -12", "50 -20 40"});
  learn("MOVE/PROBE; 50, 50, 40");
  key_in("ENDOF/PROGRAM;"), await("msge_manage", "At its end");
  picture("end-in-bore"), press("msgeESC");
  await("keyboard", "Stopped");
  press("keyINSERT"), await("msge_manage", "MOVE/PROBE; 50, -20, -12");
  press("msgeOK"), await("block_entry()");
  press("bOK"), await("msge_manage");
  go_on("msgeOK");
  learn("MOVE/PROBE; 60, 60, 40");
  has_keyboard = false;
  end_program();
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(learned_text(),
              AllOf(HasSubstr("\nVERSION/; 5.020\nMOVE/PROBE; 50, 50, 40\nUNITS"),
                    HasSubstr("DONE/;\nMOVE/PROBE; 46.54, -20, -12\nMOVE/PROBE; 50, -20, 40\n")));
}

// There the program leaves the bore in front, below the top.
TEST_F(LearnedWays, AnInsertionLeadsToWhereTheProgramGoesOn) {
  insert_bore_behind("8");
  press("pageINSERT"), await("msge_manage", "MOVE/PROBE; 50, -20, -15.46");
  picture("way-on"), press("msgeESC");
  jog_along({"50 -20 40", "50 -20 -12"});
  EXPECT_THAT(learned(),
              AllOf(HasSubstr("CIR3,XYZD,,SCREEN\nMOVE/PROBE;50,46.54,40\nMOVE/PROBE;50,-20,40\n"
                              "MOVE/PROBE;50,-20,-12\nREPORT/STD_PLANE;ZX_PLANE\n"
                              "MOVE/PROBE;50,-20,-15.46\n"),
                    HasSubstr("CIR2,XYZD,,SCREEN\nMOVE/PROBE;150,50,40\nENDOF")));
}

TEST_F(LearnedWays, AnInsertionAtTheEndLeavesTheLastFeature) {
  insert_bore_behind("12");
  press_until_seen("pageINSERT", "bOK"), await("block_entry()");
  press("bOK"), await("msge_manage");
  press("msgeOK"), await("AppendScreen");
  press("xappendCONTINUE"), await("ContinueLearn");
  jog_along({"50 50 40", "50 -20 40"});
  learn("MOVE/PROBE; 50, -20, -12");
  EXPECT_THAT(learned(), AllOf(HasSubstr("CIR2,XYZD,,SCREEN\nMOVE/PROBE;150,46.54,40\nCIR3 = "),
                               HasSubstr("CIR3,XYZD,,SCREEN\nMOVE/PROBE;50,46.54,40\n"
                                         "MOVE/PROBE;50,-20,40\nMOVE/PROBE;50,-20,-12\n")));
}

// He has only looked into it, and not quite straight.
TEST_F(LearnedWays, ARunKeepsOutOfABoreFromWhichTheOperatorHasComeBack) {
  learn_at_machine(kBlock);
  jog("150 50 20");
  measure_circle(kTop);
  jog_along({"150 50 20", "50 50 20", "50 50 4", "55 50 -8", "50 50 21"});
  learn("MOVE/PROBE; 50, 80, 21");
  EXPECT_THAT(learned(), HasSubstr("SCREEN\nMOVE/PROBE;150,46.54,20\nMOVE/PROBE;50,50,20\n"
                                   "MOVE/PROBE;50,50,21\nMOVE/PROBE;50,80,21\n"));
}

// Straight through the corner of the block it would go else.
TEST_F(LearnedWays, ARunGoesFromAMoveAsTheOperatorWent) {
  learn_at_machine(kBlock);
  jog("50 -20 -12");
  learn("MOVE/PROBE; 50, -20, -12");
  jog_along({"50 -20 40", "150 50 40"});
  learn("MOVE/PROBE; 150, 50, 20");
  jog_along({"150 50 40", "50 -20 40"});
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-20,-12\nMOVE/PROBE;50,-20,40\n"
                                   "MOVE/PROBE;150,50,40\nMOVE/PROBE;150,50,20\n"
                                   "MOVE/PROBE;150,50,40\nMOVE/PROBE;50,-20,40\nENDOF"));
}

// Nobody has touched the boss between them.
TEST_F(LearnedWays, ARunGoesAroundWhatTheOperatorWentAround) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/POINT;\nB = MACRO/POINT;\n", kBlock);
  jog("70 -40 -12");
  touch_all({"70 -20 -12  0 1 0"});
  press("MEAS_OK"), await_hits(0);
  jog_along({"70 -40 -12", "110 -40 -12"});
  touch_all({"110 -20 -12  0 1 0"});
  press("MEAS_OK");
  EXPECT_THAT(learned(), HasSubstr("DONE/;\nMOVE/PROBE;70,-40,-12\nB = GEOM/POINT;YES\n"
                                   "MOVE/PROBE;110,-40,-12\nMEASURE/;110,"));
}

// At the usual distance before a hit a run would meet the opposite wall. It ends above the second
// one, and begins there again.
TEST_F(LearnedWays, ARunFitsIntoNarrowBores) {
  learn_at_machine(
      "block 0 0 -50  200 100 0\ncut cylinder 50 50 1  0 0 -1  3 25\n"
      "cut cylinder 80 50 1  0 0 -1  3 25\n");
  learn("UNITS/INCH;");
  jog_along({"100 100 210", "50 50 20", "50 50 -5"});
  measure_circle({"50 50 -5  1 0 0", "50 50 -5  0 1 0", "50 50 -5  -1 0 0", "50 50 -5  0 -1 0"});
  jog_along({"50 50 20", "80 50 20", "80 50 -5"});
  measure_circle({"80 50 -5  1 0 0", "80 50 -5  0 1 0", "80 50 -5  -1 0 0", "80 50 -5  0 -1 0"});
  jog("80 50 20");
  EXPECT_THAT(learned(),
              HasSubstr("MOVE/PROBE;1.9685,1.9685,8.2677\nCIR1 = GEOM/CIRCLE;XY_PLANE\n"
                        "MOVE/PROBE;1.9685,1.9685,-0.1969\nSETUP/PREHIT;1,,1\nMEASURE/;"));
  run_learned();
  for (int bore = 0; bore < 2; ++bore) {
    EXPECT_THAT(question("PPVScreen"), HasSubstr("D      0.2362"));
    press("xresOK");
  }
  EXPECT_EQ(next_state(), kIsIdle);
}

// That one lies higher than nominal, by less than the usual distance before a hit.
TEST_F(LearnedWays, AfterAMissedTouchInANarrowBoreTheNextFaceIsTouchedFromAsFarAsUsual) {
  measure_by_hand("MOVE/CONFIRM; NEVER, NEVER\nA = MACRO/CIRCLE;\nB = MACRO/POINT;\n",
                  "block 0 0 -50  200 100 0\ncut cylinder 50 50 1  0 0 -1  3 25\n");
  jog_along({"50 50 20", "50 50 -5"});
  touch_all({"50 50 -5  1 0 0", "50 50 -5  0 1 0", "50 50 -5  -1 0 0", "50 50 -5  0 -1 0"});
  press("MEAS_OK"), await_hits(0);
  jog_along({"50 50 20", "100 50 20"});
  touch_all({"100 50 5  0 0 -1"});
  press("MEAS_OK");
  jog("100 50 20");
  std::string text = learned();
  text.insert(text.find("DONE/;\n") + 7, "NEXT = FILE/WRITE; SCREEN, \"missed, \"\n");
  text.insert(text.find("ENDOF"), "FILE/WRITE; SCREEN, \"Z %.1f\", B.Z\n");
  tell_machine("block 90 40 0  110 60 1.5\nmiss\n");
  execute("ON_ERROR/GENERAL; NEXT\n" + text);
  await_text("missed, Z 1.5");
}

// Below its rim it is narrower than at its middle.
TEST_F(LearnedWays, ARunFitsIntoACup) {
  learn_at_machine("block 0 0 -50  200 100 0\ncut sphere 50 50 0  4\n");
  jog_along({"100 100 210", "50 50 20", "50 50 -1"});
  measure_circle({"50 50 -1  1 0 0", "50 50 -1  0 1 0", "50 50 -1  -1 0 0", "50 50 -1  0 -1 0",
                  "50 50 -1  0 0 -1"},
                 "ME_SPHERE", "sphere_manage");
  jog("50 50 20");
  learned();
  run_learned();
  EXPECT_THAT(question("PPVScreen"), HasSubstr("D       8.000"));
}

// Pushed down into it, the ball leans away from the wall as often as towards it.
TEST_F(LearnedWays, ARunFitsIntoACountersink) {
  learn_at_machine("block 0 0 -50  200 100 0\ncut cone 50 50 0.001  0 0 -1  10 2 8\n");
  jog("50 50 4");
  measure_circle(
      {"55 50 1  0.05 0 -1", "50 55 1  0 -0.05 -1", "45 50 1  -0.03 0 -1", "50 45 1  0 -0.002 -1",
       "53 50 0  0.05 0 -1", "50 53 0  0 -0.05 -1", "47 50 0  -0.03 0 -1", "50 47 0  0 0.04 -1"},
      "ME_CONE");
  jog("50 50 20");
  EXPECT_THAT(learned(), HasSubstr("MEASURE/;50,47."));
}

// The machine measures it from its middle, and stands there at the end.
TEST_F(LearnedWays, ARunLeavesANarrowBoreStraightUp) {
  learn_at_machine("block 0 0 -50  200 100 0\ncut cylinder 50 50 1  0 0 -1  3 45\n");
  jog("50 50 6");
  key_in("A = GEOM/CIRCLE; XY_PLANE, INNER, 4, 50, 50, -20, 6");
  await("exec_manage"), press("autoEXEC");
  await("keyboard", "OK");
  learn("DONE/;");
  jog_along({"50 50 6", "100 50 6"});
  learn("MOVE/PROBE; 100, 50, 20");
  EXPECT_THAT(learned(), HasSubstr("DONE/;\nMOVE/PROBE;50,50,6\nMOVE/PROBE;100,50,6\n"));
}

// The operator has shown it, and waits in its middle. The machine ends there, too.
TEST_F(LearnedWays, ARunLeavesANarrowBoreInWhichTheOperatorHasWaited) {
  learn_at_machine("block 0 0 -50  200 100 0\ncut cylinder 50 50 1  0 0 -1  4 45\n");
  jog_along({"50 50 6", "50 50 -5"});
  choose(kMeasuring, "ME_CIRCLE", "autoESC");
  show_the_machine({"50 50 -5  1 0 0", "50 50 -5  0 1 0", "50 50 -5  -1 0 0"});
  jog("50 50 -5");
  press("autoOK"), let_it_measure(), press("MEAS_OK"), await("res_entry");
  press("resOK"), await_sight("resOK", false);
  jog_along({"50 50 6", "100 50 6"});
  learn("MOVE/PROBE; 100, 50, 20");
  EXPECT_THAT(learned(), HasSubstr("SCREEN\nMOVE/PROBE;50,50,6\nMOVE/PROBE;100,50,6\n"));
}

// From where the machine has ended, a pin stands on the straight way.
TEST_F(LearnedWays, ARunFollowsTheOperatorWhoHasLeftABossOnItsOtherSide) {
  learn_at_machine(
      "block 0 0 -50  200 100 0\ncylinder 50 50 0  0 0 1  10 15\ncylinder 100 30 0  0 0 1  4 24\n");
  const Places out = {"50 80 5", "50 80 60", "150 25 60"},
               close_around = {"53.4 37.2 5", "59.3 40.7 5", "62.8 46.6 5",
                               "62.8 53.4 5", "59.3 59.3 5", "53.4 62.8 5",
                               "50 63.2 5",   "50 63.2 60",  "150 25 60"};
  for (const Places& way : {out, close_around}) {
    jog_along({"80 50 60", "80 50 5"});
    show_circle({"80 50 5  -1 0 0", "50 20 5  0 1 0", "50 80 5  0 -1 0"});
    press("MEAS_OK"), await("res_entry"), press("resOK"), await_sight("resOK", false);
    jog_along(way);
    learn("MOVE/PROBE; 150, 25, 5");
  }
  EXPECT_THAT(learned(), AllOf(HasSubstr("MOVE/PROBE;50,80,60\nMOVE/PROBE;150,25,60\n"),
                               HasSubstr("MOVE/PROBE;50,63.2,60\nMOVE/PROBE;150,25,60\n")));
}

TEST_F(LearnedWays, ARunGoesAroundABossWhoseResultWasThrownAwayAndIsMeasuredAgain) {
  learn_at_machine("block 0 0 -50  200 100 0\ncylinder 100 50 0  0 0 1  10 30\n", {"--real-speed"});
  using Leg = std::pair<Places, std::string>;  // to where the part is touched in that direction
  const auto measure = [this](const std::vector<Leg>& legs) {
    for (int taken = 0; const auto& [way, direction] : legs) {
      jog_along(way);
      if (taken == 0) choose(kMeasuring, "ME_CIRCLE", "autoESC"), await("point_manage", "0 of");
      touch(way.back() + "  " + direction);
      await("point_manage", std::to_string(++taken) + " of");
      jog(way.back());
    }
    press("autoOK"), let_it_measure(), press("MEAS_OK"), await("res_entry");
  };
  measure({{{"100 90 60", "100 90 10"}, "0 -1 0"},
           {{"140 90 10", "140 50 10"}, "-1 0 0"},
           {{"140 10 10", "100 10 10"}, "0 1 0"}});
  throw_away("resESC");
  jog_along({"100 10 10", "100 10 60"});
  measure({{{"60 50 60", "60 50 13"}, "1 0 0"},
           {{"60 10 13", "100 10 13"}, "0 1 0"},
           {{"60 10 13", "60 90 13", "100 90 13"}, "0 -1 0"}});
  press("resOK"), await_sight("resOK", false);
  jog("100 50 60");
  const std::string text = learned();
  tell_machine("cylinder 100 50 0  0 0 1  10.05 30\n");  // the next part's
  run_learned();
  EXPECT_THAT(question("PPVScreen"), HasSubstr("20.100")) << text;
}

// The machine has ended on its other side.
TEST_F(LearnedWays, ARunGoesAroundABossWhoseMeasurementWasThrownAwayBeforeItGoesOn) {
  learn_at_machine("block 0 0 -50  200 100 0\ncylinder 100 50 0  0 0 1  10 30\n");
  for (const std::string cancel : {"MEAS_ESC", "resESC"}) {
    jog_along({"100 80 60", "100 80 5", "120 80 5"});
    show_circle({"130 50 5  -1 0 0", "100 20 5  0 1 0", "70 50 5  1 0 0"});
    if (cancel == "resESC") press("MEAS_OK"), await("res_entry");
    throw_away(cancel.c_str());
    jog("100 20 60");
  }
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;100,80,5\nMOVE/PROBE;87.408,57.27,5\n"
                                   "MOVE/PROBE;85.46,50,5\nMOVE/PROBE;87.408,42.73,5\n"
                                   "MOVE/PROBE;92.73,37.408,5\nMOVE/PROBE;100,35.46,5\n"
                                   "MOVE/PROBE;100,20,60\nENDOF"));
}

TEST_F(LearnedWays, WhoThrowsABoreAwayAndHasLeftItEndsTheProgramAboveThePart) {
  learn_at_machine(kBlock);
  jog_along({"50 -20 40", "50 -20 -12", "50 8 -12"});
  show_circle({kFront[0], kFront[1], kFront[2]});
  throw_away("MEAS_ESC");
  jog_along({"50 -20 -12", "50 -20 40"});
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-20,-12\nMOVE/PROBE;50,-20,40\nENDOF"));
}

TEST_F(LearnedWays, AnInsertionThatMovesNothingLeadsNowhere) {
  edit_program_of_two_bores();
  insert_behind("8");
  learn("V = 1");
  EXPECT_THAT(learned(),
              HasSubstr("SCREEN\nV = 1\nMOVE/PROBE;50,-20,-15.46\nMOVE/PROBE;50,-20,40\nCIR2 = "));
}

// The way on which the operator has left the former last one leads through the part from there.
TEST_F(LearnedWays, AnInsertionInFrontOfAPastedFeatureLeavesTheProgramsEndAsItIs) {
  edit_program_of_two_bores();
  go_to_block("7"), press("bYANK"), await("block_entry()");
  go_to_block("12"), press("bPAST"), await("block_entry()", "13");
  insert_behind("12");
  learn("V = 1");
  EXPECT_THAT(learned(), HasSubstr("MEASURE/;50,8,-18,0,0,-1\nDONE/;\nENDOF"));
}

TEST_F(LearnedWays, WhoInsertsBehindAFeatureThatHasNotRunIsAskedForMoves) {
  append_to_stored_program();
  press("xappendEDITBLOCK"), await("block_entry()");
  insert_behind("3");
  jog("50 50 40");
  key_in("B = GEOM/CIRCLE; XY_PLANE, INNER, 4, 50, 50, -8, 16");
  await("exec_manage"), press("autoEXEC");
  await("msge_manage", "first learn moves"), press("msgeESC");
  await("arg_popup"), press("argESC"), await("keyboard");
  choose(kMeasuring, "ME_CIRCLE", "autoESC"), await("point_manage");
  press("autoAUTOOFF"), await_hits(0);
  touch_all(kNearTop), press("MEAS_OK");
  await("msge_manage", "first learn moves");
}

TEST_F(LearnedWays, BehindAnyLineOfAProgramThatHasRunTheOperatorsWayIsLearned) {
  append_to_stored_program();
  press("xappendRESTART"), await("msge_manage");
  press("msgeOK"), await("AppendScreen");
  press("xappendCONTINUE"), await("ContinueLearn");
  jog_along({"50 -20 40", "50 130 40", "50 130 -12"});
  measure_circle(kBack);
  jog_along({"50 130 -12", "50 130 40"});
  choose(kFlow, "FL_RUN", "xappendEDITBLOCK");
  press("xappendEDITBLOCK"), await("block_entry()");
  insert_behind("3");
  jog_along({"50 -20 40", "50 -20 -12", "50 8 -12", "50 -20 -12", "50 -20 40", "50 50 40"});
  measure_circle(kNearTop);
  jog_along({"50 50 40", "50 -20 40", "50 -20 -12"});
  EXPECT_THAT(learned(),
              AllOf(HasSubstr("DONE/;\nMOVE/PROBE;46.54,-20,-12\nMOVE/PROBE;50,-20,40\nCIR2 = "),
                    HasSubstr("V = 1\nMOVE/PROBE;50,130,40\nCIR1 = ")));
}

// The last one is cut out, with the moves that lead there.
TEST_F(LearnedWays, BehindCutBlocksARunLeavesTheFeatureThatIsTheLastOneNow) {
  edit_program_of_two_bores();
  press("bARROW5"), await("block_entry()");
  for (int block = 0; block < 4; ++block) press("bCUT"), await("block_entry()");
  press("bOK"), await("msge_manage");
  press("msgeOK"), await("AppendScreen");
  press("xappendCONTINUE"), await("ContinueLearn");
  jog("100 50 40");
  learn("MOVE/PROBE; 100, 50, 20");
  EXPECT_THAT(learned(), HasSubstr("SCREEN\nMOVE/PROBE;50,-20,-15.46\nMOVE/PROBE;50,-20,40\n"));
}

// The probe stands somewhere, and a run has nothing to do there.
TEST_F(LearnedWays, WhoLetsTheMachineStandLearnsWhatHeTypes) {
  learn_at_machine(kBlock);
  jog("190 10 80");
  const std::string typed =
      "MOVE/PROBE; 50, -30, -12\nB = GEOM/CIRCLE; ZX_PLANE, INNER, 4, 50, 8, -12, 16\nDONE/;\n"
      "MOVE/PROBE; 50, -30, 40\nC = GEOM/CIRCLE; XY_PLANE, INNER, 4, 50, 50, -8, 16\nDONE/;\n"
      "MOVE/PROBE; 50, 50, 20\n";
  std::istringstream lines(typed);
  for (std::string line; std::getline(lines, line);) {
    key_in(line);
    if (line.find("GEOM") != line.npos) await("exec_manage"), press("autoNOEXEC");
    await("keyboard", "OK");
  }
  EXPECT_THAT(end_learning(), HasSubstr(typed + "ENDOF"));
}

// Where it stopped is close to the wall, or somewhere on the way.
TEST_F(LearnedWays, AFeatureThatFailedIsMeasuredAgainFromWhereItBegan) {
  learn_at_machine(kBlock, {"--real-speed"});
  jog("150 50 20");
  measure_circle(kTop);
  jog_along({"150 50 40", "50 -20 40", "50 -20 -12"});
  tell_machine("miss\n");
  key_in("B = GEOM/CIRCLE; ZX_PLANE, INNER, 4, 50, 8, -12, 16");
  await("exec_manage"), press("autoEXEC");
  await("arg_popup"), press("argOK");
  await("exec_manage");
  const std::size_t before = tree.read("/traffic").size();
  press("autoEXEC");
  await_traffic("> PRBGPA 7.6", before), strike("autoESC", "Escape");
  expect_to_succeed_from_in_front();
}

// Else each run would drive to the touches that have shown it to the machine.
TEST_F(LearnedWays, AShownFeatureIsMeasuredFromWhereTheProbeCameToIt) {
  learn_at_machine(kBlock);
  jog("150 50 20");
  measure_circle(kTop);
  jog_along({"150 50 40", "50 -20 40", "50 -20 -12", "50 8 -12"});
  key_in("B = GEOM/CIRCLE; , INNER, 4");
  await("point_manage", "0 of");
  touch_while_window_sleeps(kFront[0]);
  show_the_machine({kFront[1], kFront[2]}, "part ", 1);
  press("autoOK");
  tell_machine("miss\n");
  await("exec_manage"), press("autoEXEC");
  expect_to_succeed_from_in_front();
}

// Else each run would go to the clamp that it has met.
TEST_F(LearnedWays, ARunKeepsAwayFromWhereAMoveHasFailed) {
  learn_at_machine(std::string(kBlock) + "cylinder 100 50 0  0 0 1  10 60\n");
  jog("150 50 20");
  measure_circle(kTop);
  jog("150 50 40");
  key_in("MOVE/PROBE; 50, 50, 40");
  await("arg_popup", "too early"), press("argESC");
  await("keyboard");
  learn("MOVE/PROBE; 150, 50, 90");
  EXPECT_THAT(learned(), HasSubstr("SCREEN\nMOVE/PROBE;150,50,40\nMOVE/PROBE;150,50,90\n"));
}

// Straight down there the top would be in the way. Inside the bore he went down, too, and nowhere
// quite straight.
TEST_F(LearnedWays, ARunComesIntoASideBoreAsTheOperatorDid) {
  learn_at_machine(kBlock);
  jog("150 50 20");
  measure_circle(kTop);
  jog_along({"150 50 40", "100 15 38", "50 -20 40", "50 -20 -8", "50 8 -8", "50 8 -15"});
  learn("MOVE/PROBE; 50, 0, -12");
  EXPECT_THAT(learned(),
              HasSubstr("MOVE/PROBE;150,46.54,40\nMOVE/PROBE;50,-20,40\nMOVE/PROBE;50,-20,-8\n"
                        "MOVE/PROBE;50,8,-8\nMOVE/PROBE;50,8,-15\n"
                        "MOVE/PROBE;50,0,-12\n"));
}

// Else its second run would begin in the bore.
TEST_F(LearnedWays, AProgramEndsWhereTheOperatorHasBroughtTheProbe) {
  learn_at_machine(kBlock);
  jog("50 -20 -12");
  measure_circle(kFront);
  jog_along({"50 -20 -12", "50 -20 40"});
  EXPECT_THAT(learned(),
              HasSubstr("SCREEN\nMOVE/PROBE;50,-20,-15.46\nMOVE/PROBE;50,-20,40\nENDOF"));
}

// Else the next turn begins through the wall.
TEST_F(LearnedWays, SoDoesEachTurnOfALoop) {
  learn_at_machine(kBlock);
  for (const char* border : {"LOOP/START; 2", "LOOP/END;"}) {
    jog("50 -20 -12");
    measure_circle(kFront);
    jog_along({"50 -20 -12", "50 -20 40"});
    learn(border);
  }
  const std::string out = "SCREEN\nMOVE/PROBE;50,-20,-15.46\nMOVE/PROBE;50,-20,40\nLOOP/";
  EXPECT_THAT(learned(), AllOf(HasSubstr(out + "START;2\n"), HasSubstr(out + "END;\n")));
}

// Newcomers do so.
TEST_F(LearnedWays, WhoEndsAProgramInABoreIsAskedToDriveOutScreenshot) {
  learn_at_machine(kBlock);
  jog("50 -20 40");
  learn("MOVE/PROBE; 50, -20, 40");
  jog("50 -20 -12");
  measure_circle(kFront);
  key_in("ENDOF/PROGRAM;"), await("msge_manage", "through the last feature");
  picture("ends-in-bore");
  press("msgeESC"), await("keyboard");
  jog_along({"50 -20 -12", "50 -20 40"});
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-20,40\nENDOF"));
}

// Else it would count from the last touch or move, through the wall.
TEST_F(LearnedWays, ADistanceBeginsWhereTheOperatorHasBroughtTheProbe) {
  learn_at_machine(kBlock);
  jog("150 50 20");
  measure_circle(kTop);
  jog("150 50 20");
  learn("MOVE/RELATIVE; -100, 0, 0");
  jog("50 130 20");
  learn("MOVE/RELATIVE; 0, 0, -50");
  EXPECT_THAT(learned(), HasSubstr("SCREEN\nMOVE/PROBE;150,50,20\nMOVE/RELATIVE;-100,0,0\n"
                                   "MOVE/PROBE;50,130,20\nMOVE/RELATIVE;0,0,-50\n"));
}

// On the turned part's coordinates the probe stands behind it now.
TEST_F(LearnedWays, ARunGoesOnFromWhereATableHasTurnedThePartAwayFromTheProbe) {
  set_setting(setting::kRotaryTable, 1);
  learn_at_machine(std::string(kBlock) + "table 100 50 0\n");
  for (const char* line : {"AXIS = DEFINE/LINE; 100, 50, 0, 0, 0, 1", "QUALIFY/TABLE; AXIS, AXIS",
                           "SETUP/COMPENSATE; , , ON"})
    learn(line);
  jog("50 -80 -12");
  measure_circle(kFront);
  jog("50 -80 -12");
  learn("MOVE/TABLE; SHORTEST, 180");
  jog_along({"50 -80 20", "part 150 50 20"});
  measure_circle(kTop);
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-80,-12\nMOVE/TABLE;SHORTEST,180\n"
                                   "MOVE/PROBE;150,180,20\nCIR2 = "));
}

// The rack's own program begins with a move, and ends at the rack. It is called once.
TEST_F(LearnedWays, ARunLeavesABoreBeforeItFetchesAnotherProbe) {
  set_setting(setting::kToolRack, kRackAcr1);
  tree.write("/u/qt7/run_data/toolchange/ToolInvList", "NONE\nFINE\n");
  tree.write("/u/qt7/run_data/toolchange/TC_ACR1",
             "TC_ACR1 = SUBROUTINE/START;\nMOVE/PROBE; 320, 50, 120\n"
             "PROGRAM/PAUSE; \"Change the probe by hand\"\nSUBROUTINE/END;\n");
  learn_at_machine(kBlock);
  jog("50 -20 -12");
  measure_circle(kFront);
  jog_along({"50 -20 -12", "50 -20 100"});
  key_in("TOOL/CHANGE; FINE");
  await("msge_manage"), press("msgeOK");
  await("PauseScreen"), press("xpauseOK");
  await("AppendScreen"), press("xappendCONTINUE");
  await("ContinueLearn");
  jog("150 50 20");
  measure_circle(kTop);
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;50,-20,-15.46\nMOVE/PROBE;50,-20,100\n"
                                   "TOOL/CHANGE;FINE\nCIR2 = GEOM/CIRCLE;XY_PLANE\n"
                                   "MOVE/PROBE;153.46,50,120\n"));
}

TEST_F(LearnedWays, ASubroutineAndItsCallerEachGoOnFromTheirOwnPlace) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  learn_at_machine(kBlock);
  jog("50 -20 -12");
  measure_circle(kFront);
  jog_along({"50 -20 -12", "50 -20 40", "150 50 40"});
  const std::string moves = "MOVE/PROBE; 150, 50, 30\nMOVE/PROBE; 140, 50, 30\n";
  for (const char* line : {"SUB = SUBROUTINE/START;", "MOVE/PROBE; 150, 50, 30",
                           "MOVE/PROBE; 140, 50, 30", "SUBROUTINE/END;", "MOVE/PROBE; 50, 50, 40"})
    learn(line);
  EXPECT_THAT(tidied(tree.read("/u/qt7/usr_data/sub/SUB")), HasSubstr("START;\n" + moves));
  EXPECT_THAT(learned(), HasSubstr("SCREEN\nMOVE/PROBE;50,-20,-15.46\nMOVE/PROBE;50,-20,40\n"));
}

// The hits on the sphere tell its offset, and are taken without it.
TEST_F(LearnedWays, ARunLeavesTheReferenceSphereAlsoWithATipThatPointsSideways) {
  learn_at_machine("reference 300 50 50 12.5\nprobe 4\n");
  learn("QUALIFY/SETUP; 25, 0, 0, 0");
  const auto qualify = [this](const std::string& above, const std::string& tip) {
    jog(above);
    key_in(tip + ", 25, 0,0,1, 0, 90");
    await("exec_manage"), press("autoEXEC");
    await("keyboard", "OK");
    learn("DONE/;");
    jog(above);
  };
  qualify("300 50 100", "DOWN = QUALIFY/NEW_TIP; , OUTER, 3, 4, 300,50,50");
  tell_machine("probe 4 0 20 20\n");
  qualify("300 30 80", "BACK = QUALIFY/NEW_TIP; , OUTER, 3, 4, 300,30,30");
  jog("150 30 80");
  learn("MOVE/PROBE; 100, 50, 120");
  EXPECT_THAT(
      learned(),
      HasSubstr("DONE/;\nMOVE/PROBE;300,50,100\nMOVE/PROBE;150,50,100\nMOVE/PROBE;100,50,"));
}

// As with a star probe: the bore in the top is measured with a tip that points down.
TEST_F(LearnedWays, ATipIsLedOutOfItsBoreAlsoWhenAnotherOneGoesOn) {
  tree.write("/temp/block.part", std::string(kBlock) + "probe 4\n");
  start_with_part("");
  execute(
      "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; ROUGH, 4\n"
      "QUALIFY/SETUP; 25, 0, 0, 0\n"
      "DOWN = QUALIFY/NEW_TIP; , OUTER, 3, 4, 300,50,50, 25, 0,0,1, 0, 90\nDONE/;\n"
      "BACK = QUALIFY/NEW_TIP; , OUTER, 3, 4, 300,30,30, 25, 0,0,1, 0, 90\nDONE/;\n"
      "QUALIFY/SAVE; STAR\nENDOF/PROGRAM;\n");
  EXPECT_EQ(next_state(), kIsIdle);
  tell_machine("part " + tree("/temp/block.part").string() + "\n");
  begin_learning();
  learn("QUALIFY/RECALL; STAR");
  learn("QUALIFY/TIP; DOWN");
  jog("part 150 50 20");
  measure_circle(kTop);
  jog("part 150 50 40");
  learn("QUALIFY/TIP; BACK");
  tell_machine("probe 4 0 20 20\n");
  jog_along({"part 50 -20 40", "part 50 -20 -12"});
  measure_circle(kFront);
  EXPECT_THAT(learned(), HasSubstr("MOVE/PROBE;150,66.54,60\nMOVE/PROBE;50,-20,40\n"
                                   "CIR2 = GEOM/CIRCLE;ZX_PLANE\nMOVE/PROBE;53.46,-20,-12\n"
                                   "MEASURE/;56,8,-12,1,0,0\n"));
}

}  // namespace
}  // namespace qt7::test
