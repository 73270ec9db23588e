// The program runs ahead of the machine: what an error or a stop does to the moves in between, and
// where the operator can go on. The machine moves at its real speed.
#include <gmock/gmock.h>

#include <filesystem>

#include "qt7/foundation/error_codes.h"
#include "tests/system/machine_in_window.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class StoppedProgram : public MachineInWindow {
 protected:
  void start() {
    start_with_part(
        "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  10  25\n"
        "bore 300 40 0  0 0 -1  10  25\nblock 150 0 0  200 100 100\n",
        "", {"--real-speed"});
    ASSERT_EQ(GetAttachedSys(0), 0);
  }
  ~StoppedProgram() override { detach_status_segment(); }

  // In the operator's place.
  void write_editor(const std::string& changes) {
    const char* editor = "/u/qt7/shell/dovi";
    tree.write(editor, "#!/bin/sh\nsed -i " + changes + " \"$1\"\n");
    std::filesystem::permissions(tree(editor), std::filesystem::perms::owner_all);
  }
  // What the operator reads on the recovery screen.
  std::string stop() {
    send(pass_through(program, kPauseProgram));
    EXPECT_EQ(next_state(), kHasPaused);
    answer("Pause_manage", "PauseESC");
    EXPECT_EQ(next_state(), kErrAborted);
    return question("ErrorRecScreen");
  }
  // The usual way on, at the line that the screen proposes.
  void go_on_at(const char* line) {
    EXPECT_TRUE(hands.strike_key("xerrJUMP2LINE", "Return"));
    EXPECT_EQ(next_state(), kHasContinued);
    answer("jump2line_entry", "xjumpOK");
    EXPECT_THAT(question("msge_manage"), HasSubstr(std::string(" ") + line + "?"));
    EXPECT_TRUE(hands.press("msgeOK"));
  }
  // The question before the program goes on at a label; none: where it has stopped.
  std::string ask_to_go_on(const std::string& label = "") {
    EXPECT_TRUE(hands.strike_key("xerrJUMP2LINE", "Return"));
    EXPECT_EQ(next_state(), kHasContinued);
    question("jump2line_entry");
    if (!label.empty()) hands.type("xjumpSEARCHTEXT", label);
    EXPECT_TRUE(hands.press("xjumpOK"));
    return question("msge_manage");
  }
};

TEST_F(StoppedProgram, MovesBeforeAnErrorOfItsOwnAreMade) {
  start();
  const std::string out_of_the_bore =
      "MOVE/PROBE; 50, 40, 20\nB = GEOM/CIRCLE; , INNER, 4, 50, 40, -15, 20\nDONE/;\n"
      "MOVE/PROBE; 50, 40, 20\nV1=NOSUCH\n";
  execute("ON_ERROR/GENERAL; GONE\n" + out_of_the_bore +
          "GONE = MOVE/PROBE; 90, 40, 20\nFILE/WRITE; SCREEN, \"beside the bore\"\n");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("beside the bore");

  execute(out_of_the_bore);
  EXPECT_EQ(next_state(), kErrNoFeature);
  EXPECT_NEAR(cv()->counter_xyz[2], 20, 0.1);
}

TEST_F(StoppedProgram, GoesOnWithTheMoveThatTheMachineWasAt) {
  start();
  execute(
      "MOVE/PROBE; 50, 40, 20\nB1 = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\nDONE/;\n"
      "MOVE/PROBE; 50, 40, 150\nMOVE/PROBE; 300, 40, 150\nMOVE/PROBE; 300, 40, 20\n"
      "B2 = GEOM/CIRCLE; , INNER, 4, 300, 40, -5, 20\nDONE/;\n"
      "FILE/WRITE; SCREEN, \"X %.3f\", B2.X\n");
  await_traffic(own ? "Z16E360" : "MOVABS 50.0000,40.0000,150");
  EXPECT_THAT(stop(), HasSubstr("MOVE/PROBE;50,40,150"));
  go_on_at("4");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("X 300.000");
}

// The commands behind it have not been executed meanwhile, nor does a distance count once more.
TEST_F(StoppedProgram, MakesAMoveAgainAsItWasMeant) {
  start();
  execute(
      "MOVE/PROBE; 5, 5, 20\nX = 5\nMOVE/PROBE; X, 5, 210\nX = 100\nALIGN/MOVE; 50, 0, 0\n"
      "MOVE/RELATIVE; 0, 0, 100\nFILE/WRITE; SCREEN, \"done \"\n");
  await_traffic(own ? "Z200B20" : "MOVABS 5.0000,5.0000,210");
  EXPECT_THAT(stop(), HasSubstr("MOVE/PROBE;"));
  go_on_at("3");
  await_traffic(own ? "Z2F4D60" : "MOVABS 5.0000,5.0000,310");
  EXPECT_THAT(stop(), HasSubstr("MOVE/RELATIVE;0,0,100"));
  const std::size_t so_far = tree.read("/traffic").size();
  go_on_at("6");
  EXPECT_EQ(next_state(), kIsIdle);
  await_traffic(own ? "Z2F4D60" : "MOVABS 5.0000,5.0000,310", so_far);
  await_text("done ");
  EXPECT_EQ(written, "done ");
}

// Though the program had come to the next one already.
TEST_F(StoppedProgram, AJumpBackIsJudgedAsTheMachinesTurnOfALoop) {
  start();
  execute(
      "REPORT/NOMINAL; D, 20, 0.02, 0\nLOOP/START; 2\nUP = MOVE/PROBE; 5, 5, 20\n"
      "FILE/WRITE; SCREEN, \"%g \", UPPER.D\nREPORT/NOMINAL; D, 20, 0.2, 0\n"
      "MOVE/PROBE; 5, 5, 210\nLOOP/END;\nFILE/WRITE; SCREEN, \"end\"\n");
  await_traffic(own ? "Z200B20" : "MOVABS 5.0000,5.0000,210");
  stop();
  EXPECT_THAT(ask_to_go_on("up"), Not(HasSubstr("differ")));
  hands.press("msgeOK");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("end");
  EXPECT_EQ(written, "0.02 0.02 0.2 end");
}

// The text is changed in front of the move and behind it.
TEST_F(StoppedProgram, GoesOnWithTheMoveInAChangedProgram) {
  write_editor("-e '1iFILE/WRITE; SCREEN, \"new \"' -e s/end/changed/");
  start();
  execute(
      "MOVE/PROBE; 5, 5, 20\nMOVE/PROBE; 5, 5, 310\nV1=1\nMOVE/RELATIVE; 0, 0, -100\n"
      "FILE/WRITE; SCREEN, \"end\"\n");
  await_traffic(own ? "Z200B20" : "MOVABS 5.0000,5.0000,210");
  EXPECT_THAT(stop(), HasSubstr("MOVE/RELATIVE;0,0,-100"));
  const std::size_t so_far = tree.read("/traffic").size();
  EXPECT_TRUE(hands.press("xerrEDIT"));
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kErrProgramChanged);
  EXPECT_THAT(question("ErrorRecScreen"), HasSubstr("MOVE/RELATIVE;0,0,-100"));
  go_on_at("5");
  EXPECT_EQ(next_state(), kIsIdle);
  await_traffic(own ? "Z200B20" : "MOVABS 5.0000,5.0000,210", so_far);
  await_text("changed");
  EXPECT_EQ(written, "changed");
}

// The machine comes from elsewhere than the program did, and the unit is another one.
TEST_F(StoppedProgram, ADistanceCountsFromWhereItDidBefore) {
  const std::string tell = "P = COUNTER/READ;\nFILE/WRITE; SCREEN, \"%.0f \", P.Z\n";
  start();
  execute("MOVE/PROBE; 5, 5, 20\nB = GEOM/POINT;\nMOVE/RELATIVE; 0, 0, 10\n" + tell +
          "UNITS/INCH;\nMOVE/PROBE; 0.2, 0.2, 10\nUNITS/MM;\nMOVE/PROBE; 5, 5, 20\n"
          "MEASURE/; 5, 5, 0, 0, 0, -1\nDONE/;\n"
          "MOVE/PROBE; 5, 5, 20\nLOOP/START; 2\nUP = MOVE/CONTACT; 0\nMOVE/RELATIVE; 0, 0, 50\n" +
          tell + "LOOP/END;\nMOVE/PROBE; 5, 90, 300\nFILE/WRITE; SCREEN, \"end\"\n");
  await_traffic(own ? "Z26C1E0" : "MOVABS 5.0800,5.0800,254");
  stop();
  EXPECT_TRUE(hands.press("xerrRETRYFEAT"));
  answer("msge_manage", "msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  await_traffic(own ? "YDBBA0" : "MOVABS 5.0000,90.0000,300");
  stop();
  EXPECT_THAT(ask_to_go_on("up"), HasSubstr("the next move began:  X 5.000  Y 5.000  Z 70.000"));
  hands.press("msgeOK");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("end");
  EXPECT_EQ(written, "30 30 70 120 120 end");
}

// It is stopped there before the move, and on the way back to where that begins.
TEST_F(StoppedProgram, ADistanceCountsFromThereHoweverOftenItIsStopped) {
  const std::string there = "the next move began:  X 5.000  Y 5.000  Z 20.000";
  start();
  execute(
      "MOVE/PROBE; 5, 5, 20\nUP = FILE/WRITE; SCREEN, \"up \"\nPROGRAM/DELAY; 3\n"
      "MOVE/RELATIVE; 0, 0, 50\nP = COUNTER/READ;\nFILE/WRITE; SCREEN, \"%.0f \", P.Z\n"
      "UNITS/INCH;\nMOVE/PROBE; 0.2, 0.2, 12\nFILE/WRITE; SCREEN, \"far \"\nPROGRAM/DELAY; 3\n");
  await_text("far ");
  for (const char* label : {"up", "up", ""}) {
    stop();
    EXPECT_THAT(ask_to_go_on(label), HasSubstr(there));
    written.clear();
    hands.press("msgeOK");
    if (*label) await_text("up ");
  }
  const char* back = own ? "Z30D40" : "MOVABS 5.0000,5.0000,20.0000";
  std::size_t so_far = tree.read("/traffic").size();
  await_traffic(back, so_far);
  EXPECT_THAT(stop(), HasSubstr("MOVE/RELATIVE;0,0,50"));
  so_far = tree.read("/traffic").size();
  EXPECT_THAT(ask_to_go_on(), HasSubstr(there));
  hands.press("msgeOK");
  await_traffic(back, so_far);
  await_text("far ");
  EXPECT_EQ(written, "70 far ");
}

TEST_F(StoppedProgram, ADistanceCountsFromWhereTheOperatorHasDriven) {
  start();
  execute(
      "MOVE/PROBE; 5, 5, 20\nUP = PROGRAM/PAUSE; \"Drive to the bore\"\nMOVE/RELATIVE; 0, 0, 30\n"
      "P = COUNTER/READ;\nFILE/WRITE; SCREEN, \"%.0f %.0f \", P.X, P.Z\nPROGRAM/DELAY; 3\n");
  const auto drive = [this](const char* where) {
    question("PauseScreen");
    if (*where) at_machine(where);
    read_it();
    EXPECT_TRUE(hands.press("xpauseOK"));
  };
  drive("");
  await_text("5 50 ");
  stop();
  EXPECT_THAT(ask_to_go_on("up"), HasSubstr("X 5.000  Y 5.000  Z 20.000"));
  hands.press("msgeOK");
  drive("jog 80 90 100\n");
  await_text("80 130 ");
}

// No way to the next point is left out, and none is in the measured scan twice.
TEST_F(StoppedProgram, AScanGoesOnWithTheMoveThatTheMachineWasAt) {
  const std::string scan =
      " SCAN/DIAMETER; 4, NO\n MOVE/PROBE; 5, 5, 20\n FILE/WRITE; SCREEN, \"up \"\n"
      " MOVE/RELATIVE; 0, 0, 200\n MOVE/RELATIVE; 0, 80, 0\n MEAS/; 5, 85, 2, 0, 0, -1\n"
      " SCAN/END;\n";
  start();
  tree.write("/u/qt7/part/PLATE/contour/S.NOM", "S.NOM = SCAN/START;\n" + scan);
  execute("QUALIFY/DIAMETER; TIP1, 4\nSCAN/SURFACE; S\n");
  const char* up = own ? "Z2191C0" : "MOVABS 5.0000,5.0000,220";
  await_traffic(up);
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", "PauseESC");
  question("SCAN");
  EXPECT_TRUE(hands.press("Go on (only a stored point is left out)"));
  const std::size_t so_far = tree.read("/traffic").size();
  EXPECT_TRUE(hands.press("SCAN/OK"));
  EXPECT_EQ(next_state(), kIsIdle);
  await_traffic(up, so_far);
  const std::string actual = tree.read("/u/qt7/part/PLATE/contour/S.001");
  EXPECT_EQ(std::ranges::count(actual, '\n'), std::ranges::count(scan, '\n') + 1) << actual;
}

TEST_F(StoppedProgram, ADistanceCountsFromTheHitThatTheOperatorHasTaken) {
  start();
  execute(
      "HIT = GEOM/POINT;\nMANUAL/HITS; 1\nDONE/;\nMOVE/RELATIVE; 0, 0, 30\nP = COUNTER/READ;\n"
      "FILE/WRITE; SCREEN, \"%.0f %.0f \", P.X, P.Z\nPROGRAM/DELAY; 3\n");
  const auto touch = [this](const char* where) {
    question("MeasureScreen");
    at_machine(where);
    question("PauseScreen");
    read_it();
    EXPECT_TRUE(hands.press("xpauseOK"));
  };
  touch("touch 80 90 0  0 0 -1\n");
  await_text("80 32 ");
  stop();
  EXPECT_THAT(ask_to_go_on("hit"), Not(HasSubstr("First it goes")));
  hands.press("msgeOK");
  touch("touch 20 90 0  0 0 -1\n");
  await_text("20 32 ");
}

TEST_F(StoppedProgram, ASubroutineStartsAgainFromItsPlaceAndInItsUnit) {
  start();
  tree.write("/u/qt7/usr_data/sub/RISE",
             "RISE = SUBROUTINE/START;\nMOVE/RELATIVE; 0, 0, 40\nP = COUNTER/READ;\n"
             "FILE/WRITE; SCREEN, \"%.0f \", P.Z\nUNITS/INCH;\nPROGRAM/DELAY; 3\n"
             "SUBROUTINE/END;\n");
  tree.write("/u/tmp/script", ".I USER\n.O USER\n.S RISE\n");
  ASSERT_EQ(run("sublibmake", {"/u/tmp/script"}), 0);
  execute("MOVE/PROBE; 5, 5, 20\nUP = EXEC/SUBROUTINE; RISE\nPROGRAM/DELAY; 3\n");
  await_text("60 ");
  stop();
  EXPECT_TRUE(hands.press("xerrRESTART"));
  EXPECT_THAT(question("msge_manage"), HasSubstr("X 5.000  Y 5.000  Z 20.000"));
  hands.press("msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  await_text("60 60 ");
  std::this_thread::sleep_for(std::chrono::seconds(4));  // its caller has the inches now
  stop();
  EXPECT_THAT(ask_to_go_on("up"), HasSubstr("X 5.000  Y 5.000  Z 20.000"));
  hands.press("msgeOK");
  await_text("60 60 60 ");
}

// The probe's next move was on its way to the machine when that was stopped.
TEST_F(StoppedProgram, ADistanceCountsFromThereAfterAStopWhileTheTableTurns) {
  set_setting(setting::kRotaryTable, 1);
  start_with_part("plane 0 0 0  0 0 1\ntable 200 300 0\n", "", {"--real-speed"});
  execute(
      "MOVE/PROBE; 5, 5, 200\nUP = MOVE/TABLE; BY_ANGLE, 90\nMOVE/RELATIVE; 0, 0, 50\n"
      "P = COUNTER/READ;\nFILE/WRITE; SCREEN, \"%.0f \", P.Z\nMOVE/TABLE; SHORTEST, 300\n"
      "FILE/WRITE; SCREEN, \"end \"\nPROGRAM/DELAY; 3\n");
  await_text("end ");
  stop();
  const std::size_t so_far = tree.read("/traffic").size();
  ask_to_go_on("up");
  hands.press("msgeOK");
  await_traffic(own ? "GA" : "> MOVABS", so_far);
  EXPECT_THAT(stop(), HasSubstr("MOVE/TABLE;BY_ANGLE,90"));
  EXPECT_THAT(ask_to_go_on(), HasSubstr("X 5.000  Y 5.000  Z 200.000"));
  hands.press("msgeOK");
  await_text("250 end 250 ");
}

// Its second touch lies on the block's other side.
constexpr const char* kOverTheBlock =
    "MOVE/PROBE; 140, 50, 110\nA = GEOM/3D_LINE;\nMEASURE/; 148, 50, 50, 1, 0, 0\n"
    "MOVE/PROBE; 140, 50, 110\nMOVE/PROBE; 210, 50, 110\nMEASURE/; 202, 50, 50, -1, 0, 0\n"
    "DONE/;\n";

// The text is changed first, as after a touch at a wrong place.
TEST_F(StoppedProgram, AJumpToTheFeatureThatFailedGoesBackTheWayItCame) {
  write_editor("-e s/202/202.0/");
  start_with_part("block 150 0 0  200 100 100\n", "touch 2: miss");
  execute(kOverTheBlock);
  EXPECT_EQ(next_state(), kErrServo);
  answer("ErrorRecScreen", "xerrEDIT");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kErrProgramChanged);
  question("ErrorRecScreen");
  EXPECT_THAT(ask_to_go_on(), AllOf(HasSubstr(" 2?"), HasSubstr("back the way it came")));
  hands.press("msgeOK");
  EXPECT_EQ(next_state(), kIsIdle);
}

// Where it was in front of the table's turn stands the block afterwards.
TEST_F(StoppedProgram, TheWayBackToAFeatureEndsWhereTheTableTurned) {
  set_setting(setting::kRotaryTable, 1);
  start_with_part("plane 0 0 0  0 0 1\nblock 300 250 0  400 350 100\ntable 200 300 0\n",
                  "touch 1: miss");
  execute(
      "MOVE/PROBE; 50, 300, 150\nA = GEOM/POINT;\nMOVE/TABLE; SHORTEST, 0\n"
      "MOVE/PROBE; 50, 300, 50\nMOVE/PROBE; 50, 300, 150\nMOVE/TABLE; SHORTEST, 180\n"
      "MEASURE/; 50, 300, 102, 0, 0, -1\nDONE/;\n");
  EXPECT_EQ(next_state(), kErrServo);
  answer("ErrorRecScreen", "xerrRETRYFEAT");
  answer("msge_manage", "msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
}

// Until the operator has driven elsewhere.
TEST_F(StoppedProgram, TheWayBackToAFeatureGoesOnWhereItWasStopped) {
  start_with_part("block 150 0 0  200 100 100\n", "touch 2: miss", {"--real-speed"});
  execute(kOverTheBlock);
  EXPECT_EQ(next_state(), kErrServo);
  std::size_t so_far = tree.read("/traffic").size();
  answer("ErrorRecScreen", "xerrRETRYFEAT");
  answer("msge_manage", "msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  const auto stop_above_the_block = [&] {
    await_traffic(own ? "X155CC0" : "MOVABS 140.0000,50.0000,110", so_far);
    EXPECT_THAT(stop(), HasSubstr("GEOM/3D_LINE"));
    so_far = tree.read("/traffic").size();
  };
  stop_above_the_block();
  const std::size_t first_stop = so_far;
  go_on_at("2");
  stop_above_the_block();
  at_machine("jog 100 50 50\n");
  go_on_at("2");
  EXPECT_EQ(next_state(), kIsIdle);
  const std::string since = tree.read("/traffic").substr(first_stop);
  const char* other_side = own ? "X200B20" : "> MOVABS 210";
  EXPECT_EQ(since.find(other_side), since.rfind(other_side)) << since;
}

// The program has begun the third turn when the machine is stopped at the end of the second.
TEST_F(StoppedProgram, ADistanceCountsFromThePlaceOfItsTurnInALoop) {
  start();
  execute(
      "MOVE/PROBE; 5, 5, 150\nLOOP/START; 3\nUP = MOVE/RELATIVE; 0, 0, 20\n"
      "MOVE/RELATIVE; 0, 0, -20\nP = COUNTER/READ;\nFILE/WRITE; SCREEN, \"%.0f \", P.Y\n"
      "MOVE/RELATIVE; 0, 90, 0\nLOOP/END;\n");
  await_text("95 ");
  EXPECT_THAT(stop(), HasSubstr("MOVE/RELATIVE;0,90,0"));
  EXPECT_THAT(ask_to_go_on("up"), HasSubstr("X 5.000  Y 95.000  Z 150.000"));
  hands.press("msgeOK");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("5 95 95 185 ");
}

TEST_F(StoppedProgram, MeasuresAFeatureAgainWithTheLoopThatItHas) {
  start();
  execute(
      "MOVE/PROBE; 50, 40, 20\nLOOP/START; 2\nB = GEOM/CIRCLE; XY_PLANE\nLOOP/START; 4\n"
      "MOVE/PROBE; 50, 40, -5\nA = 90 * LOOP.COUNT\n"
      "MEASURE/; 50 + 10 * COS(A), 40 + 10 * SIN(A), -5, COS(A), SIN(A), 0\n"
      "FILE/WRITE; SCREEN, \"%d\", LOOP.COUNT\nLOOP/END;\nDONE/;\nLOOP/END;\n"
      "FILE/WRITE; SCREEN, \" %.3f\", B.D\n");
  await_text("2");
  stop();
  EXPECT_TRUE(hands.press("xerrRETRYFEAT"));
  answer("msge_manage", "msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
  await_text(" 20.000");
  EXPECT_EQ(written, "1212341234 20.000");
}

TEST_F(StoppedProgram, ReturnsFromTheSubroutineThatItHadCalledMeanwhile) {
  start();
  tree.write("/u/qt7/usr_data/sub/CALC",
             "CALC = SUBROUTINE/START;\nV1=1\nV1=2\nV1=3\nPROGRAM/DELAY; 100\nSUBROUTINE/END;\n");
  tree.write("/u/tmp/script", ".I USER\n.O USER\n.S CALC\n");
  ASSERT_EQ(run("sublibmake", {"/u/tmp/script"}), 0);
  execute(
      "LOOP/START; 2\nMOVE/PROBE; 5, 5, 20\nMOVE/PROBE; 5, 5, 300\nLOOP/END;\n"
      "EXEC/SUBROUTINE; CALC\n");
  const auto z = [] { return cv()->counter_xyz[2]; };
  // The other controller tells no positions amid a move.
  const auto rises_again = [&, lowest = 1000.0]() mutable {
    if (z() > 0) lowest = std::min(lowest, z());  // 0: nothing has been reported
    return own ? lowest < 100 && z() > lowest + 5 : std::abs(z() - 20) < 1e-3;
  };
  EXPECT_TRUE(wait_for(rises_again));
  EXPECT_THAT(stop(), HasSubstr("MOVE/PROBE;5,5,300"));
  const std::size_t so_far = tree.read("/traffic").size();
  go_on_at("3");
  await_traffic(own ? "Z30D40" : "MOVABS 5.0000,5.0000,20", so_far);  // the loop's second pass
}

}  // namespace
}  // namespace qt7::test
