// All processes together: the measuring program's window, server, compensation, port and link
// process, and a simulated machine at which things happen while the window waits.
#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "tests/support/build_tree.h"
#include "tests/support/pictures.h"
#include "tests/system/machine_in_window.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST_F(MachineInWindow, AMissedTouchIsMadeAgainWithItsWholeFeature) {
  start_all("touch 3: miss");
  execute(kMeasureHole);
  EXPECT_EQ(next_state(), kErrServo);
  answer("ErrorRecScreen", "xerrRETRYFEAT");
  answer("msge_manage", "msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("D 20.000");
}

// Nor does it go back there where the operator has taken hits.
TEST_F(MachineInWindow, TheWayBackToAFeatureKeepsClearOfWhatWasTouched) {
  start_with_part("block 150 0 0  200 100 100\n", "touch 3: miss");
  execute(
      "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nSETUP/DEFAULT; , NO\n"
      "A = GEOM/3D_LINE;\nMOVE/PROBE; 20, 50, 300\nMEASURE/; 148, 50, 50, 1, 0, 0\n"
      "MANUAL/HITS; 1\nMOVE/PROBE; 175, 50, 300\nMEASURE/; 175, 50, 102, 0, 0, -1\n"
      "MOVE/PROBE; 330, 50, 300\nMEASURE/; 202, 50, 50, -1, 0, 0\nDONE/;\n");
  const auto touch_the_top = [this] {
    question("MeasureScreen");
    at_machine("touch 175 80 100  0 0 -1\n");
  };
  touch_the_top();
  EXPECT_EQ(next_state(), kErrServo);
  answer("ErrorRecScreen", "xerrRETRYFEAT");
  EXPECT_THAT(question("msge_manage"), HasSubstr("back the way it came"));
  hands.press("msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  touch_the_top();
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(MachineInWindow, HitsByHandAreAllCountedHoweverFastTheyCome) {
  start_all();
  execute("HOLE = GEOM/CIRCLE; XY_PLANE\nMANUAL/HITS; 4\n" + std::string(kWriteDiameter) +
          "MOVE/PROBE; 50, 40, 20\n");
  question("MeasureScreen");
  at_machine(
      "touch 50 40 -5  1 0 0\ntouch 50 40 -5  0 1 0\n"
      "touch 50 40 -5  -1 0 0\ntouch 50 40 -5  0 -1 0\n");
  // The machine doesn't move by itself while somebody's hand may be at the probe.
  EXPECT_THAT(question("PauseScreen"), HasSubstr("50.000 40.000 20.000"));
  EXPECT_EQ(written, "D 20.000");
  EXPECT_THAT(tree.read("/traffic"), Not(HasSubstr(own ? "20GA" : "> MOVABS")));
  at_machine("done\n");
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(tree.read("/traffic"),
              HasSubstr(own ? "GAX7A120Y61A80Z30D40" : "> MOVABS 50.0000,40.0000,20.0000"));
}

TEST_F(MachineInWindow, ACollisionReachesTheProgramWhateverTheWindowDoesMeanwhile) {
  start_all();
  const char* computes = "LOOP/START; 20000\nV1=1\nLOOP/END;\n";
  const char* asks = "MOVE/CONFIRM; , ALWAYS\n";
  for (const char* meanwhile : {computes, asks}) {
    const std::size_t before = tree.read("/traffic").size();
    execute("MOVE/PROBE; 5, 5, 20\nMOVE/PROBE; 5, 5, -20\n" + std::string(meanwhile) +
            "MOVE/PROBE; 77, 77, 77\n");
    JournalEntry told;
    ASSERT_TRUE(wait_for([&] { return read_journal(told); }));
    if (told.screen == "PauseScreen") {  // on a busy computer the collision may come before it
      await_traffic(own ? "< n" : "TR_PRB03", before);
      hands.press("xpauseOK");
      ASSERT_TRUE(wait_for([&] { return read_journal(told); }));
    }
    EXPECT_EQ(next_state(), kErrServo);
    EXPECT_EQ(told.screen, "ErrorRecScreen");
    EXPECT_THAT(told.text, testing::EndsWith("\nLine 2: MOVE/PROBE;5,5,-20"));
    send(pass_through(program, kTerminateProgram));
    EXPECT_EQ(next_state(), kIsIdle);
  }
  EXPECT_THAT(tree.read("/traffic"), Not(HasSubstr(own ? "XBBFD0" : "MOVABS 77")));
}

TEST_F(MachineInWindow, AScreenThatWasGivenUpTakesNoMoreKeysOfTheJogBox) {
  start_all();
  execute("PROGRAM/PAUSE; \"Turn the part\"\nV1=1\n");
  answer("PauseScreen", "xUSERABORT");
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", "PauseESC");
  EXPECT_EQ(next_state(), kErrAborted);
  question("ErrorRecScreen");
  at_machine("done\n");
  at_machine("");
  hands.press("xerrRESTART");
  answer("msge_manage", "msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  answer("PauseScreen", "xpauseOK");
  EXPECT_EQ(next_state(), kIsIdle);
}

struct OwnMachineInWindow : MachineInWindow {
  OwnMachineInWindow() : MachineInWindow(true) {}
};

TEST_F(OwnMachineInWindow, APauseOnlyHolds) {
  start_all("", {"--real-speed"});
  execute("MOVE/PROBE; 700, 100, 200\n" + kMeasureHole);
  await_traffic("GAX6ACFC0");
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  await_traffic("> NAAm40");
  answer("Pause_manage", "PauseOK");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("D 20.000");
}

// Whose probe was led aside during the pause.
struct PausedProgram : MachineInWindow, testing::WithParamInterface<bool> {
  PausedProgram() : MachineInWindow(GetParam()) {}
  void pause_and_jog(const char* where) {
    const std::size_t before = tree.read("/traffic").size();
    send(pass_through(program, kPauseProgram));
    EXPECT_EQ(next_state(), kHasPaused);
    await_rest(before);
    at_machine(where);
    answer("Pause_manage", "PauseOK");
    EXPECT_EQ(next_state(), kHasContinued);
  }
  // Where the link takes it to have come to rest. No hand is at the jog box sooner.
  void await_rest(std::size_t from) {
    if (!own) {
      for (const char* line : {"> ^Z", "> GETPOS", "< POS"}) from = await_traffic(line, from);
      return;
    }
    await_traffic("> NAAm40", from);
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
  void expect_the_ways_on(const char* line) {
    EXPECT_EQ(next_state(), kErrServo);
    const std::string asked = question("ErrorRecScreen");
    EXPECT_THAT(asked, HasSubstr("driven elsewhere"));
    EXPECT_THAT(asked, testing::EndsWith(line));
  }
};
INSTANTIATE_TEST_SUITE_P(, PausedProgram, testing::Bool(),
                         [](const auto& own) { return own.param ? "Own" : "Brand"; });

TEST_P(PausedProgram, MakesNoMoveFromElsewhere) {
  start_all("", {"--real-speed"});
  const std::string program = "MOVE/PROBE; 50, 40, 20\nV1 = TEXT/PROMPT;{\nHow many?\n}\n";
  const auto pause_before_the_answer = [this] {
    question("PromptScreenReply");
    pause_and_jog("jog 5 5 20\n");
    hands.type("xpromptREPLY", "1");
  };
  execute("ON_ERROR/ALL; GONE\n" + program +
          "MOVE/PROBE; 50, 40, -5\nV1=2\nGONE = MOVE/PROBE; 50, 40, -6\n");
  pause_before_the_answer();
  expect_the_ways_on("Line 6: MOVE/PROBE;50,40,-5");
  EXPECT_THAT(tree.read("/traffic"), Not(HasSubstr(own ? "ZFFFF" : "MOVABS 50.0000,40.0000,-")));
  hands.press("xerrABORT");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);

  written.clear();
  execute(program + "FILE/WRITE; SCREEN, \"end\"\n");
  pause_before_the_answer();
  EXPECT_EQ(next_state(), kIsIdle) << "nothing was left to move";
  await_text("end");
}

// From where he has looked at a red bore, nobody has seen that the way on is free.
TEST_P(PausedProgram, AsksBeforeItMovesOnFromWhereTheOperatorHasLookedAtAResult) {
  start_all();
  const std::string report =
      "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 50, 40, 20\n"
      "B = DEFINE/CIRCLE; 50, 40, 0, 0, 0, 1, 20, INNER\nREPORT/FEATURE; B, D, , SCREEN\n";
  const std::string place =
      "P = COUNTER/READ;\nFILE/WRITE; SCREEN, \"at %.0f %.0f %.0f\", P.X, P.Y, P.Z\n";
  for (const char* move : {"MOVE/PROBE; 50, 40, 50\n", "MOVE/RELATIVE; 0, 0, 30\n"})
    for (const auto& [looks, pauses] : {std::pair(false, false), {true, false}, {true, true}}) {
      written.clear();
      execute(report + move + place);
      question("PPVScreen");
      if (pauses)
        pause_and_jog("jog 5 5 20\n");
      else if (looks)
        at_machine("jog 5 5 20\n");
      EXPECT_TRUE(wait_for([&] { return hands.press("xresOK"); }));
      if (looks) {
        EXPECT_THAT(question("PauseScreen"), HasSubstr("move the probe to\n50.000 40.000 50.000?"));
        EXPECT_TRUE(wait_for([&] { return hands.press("xpauseOK"); }));
      }
      EXPECT_EQ(next_state(), kIsIdle);
      await_text("at 50 40 50");
    }
  // The picture of a feature's form waits for him, too.
  execute("FORMPLOT/ON;\n" + kMeasureHole +
          "MOVE/PROBE; 50, 40, 20\nFORMPLOT/PLOT; HOLE\nMOVE/PROBE; 50, 40, 50\n");
  question("CloseDraw");
  at_machine("jog 5 5 20\n");
  EXPECT_TRUE(wait_for([&] { return hands.press("plotOK"); }));
  EXPECT_THAT(question("PauseScreen"), HasSubstr("move the probe to\n50.000 40.000 50.000?"));
  EXPECT_TRUE(wait_for([&] { return hands.press("xpauseOK"); }));
  EXPECT_EQ(next_state(), kIsIdle);
  // Behind hits by hand he has left the feature meanwhile, and the run goes up from there.
  execute(
      "H = GEOM/POINT;\nMANUAL/HITS; 1\nDONE/;\nREPORT/FEATURE; H, Z, , SCREEN\n"
      "MOVE/RELATIVE; 0, 0, 30\n" +
      place);
  question("MeasureScreen");
  at_machine("touch 20 20 20  0 0 -1\n");
  question("PPVScreen");
  at_machine("jog 5 5 20\n");
  EXPECT_TRUE(wait_for([&] { return hands.press("xresOK"); }));
  EXPECT_THAT(question("PauseScreen"), HasSubstr("move the probe by\n0.000 0.000 30.000?"));
  EXPECT_TRUE(wait_for([&] { return hands.press("xpauseOK"); }));
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("at 5 5 50");
}

TEST_P(PausedProgram, AsksThoughAFeatureWasBrokenOffBeforeTheResult) {
  start_all("touch 3: miss");
  execute(
      "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 50, 40, 20\n"
      "B = DEFINE/CIRCLE; 50, 40, 0, 0, 0, 1, 20, INNER\nON_ERROR/ALL; GONE\n"
      "H = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\nDONE/;\n"
      "GONE = REPORT/FEATURE; B, D, , SCREEN\n"
      "P = GEOM/POINT; YES\nMEASURE/; 20, 20, 0, 0, 0, -1\nDONE/;\n");
  question("PPVScreen");
  at_machine("jog 5 5 20\n");
  EXPECT_TRUE(wait_for([&] { return hands.press("xresOK"); }));
  EXPECT_THAT(question("PauseScreen"), HasSubstr("Is the way free"));
}

TEST_P(PausedProgram, WhoPausesAtAQuestionAndDrivesClearHasAgreedToTheWay) {
  start_all();
  execute(
      "MOVE/CONFIRM; ALWAYS, ALWAYS, ALWAYS, ALWAYS, ALWAYS\nMOVE/PROBE; 50, 40, 50\n"
      "MOVE/PROBE; 50, 40, 60\n");
  question("PauseScreen");
  pause_and_jog("jog 5 5 20\n");
  EXPECT_TRUE(wait_for([&] { return hands.press("xpauseOK"); }));
  EXPECT_THAT(question("PauseScreen"), HasSubstr("50.000 40.000 60.000"));
  EXPECT_TRUE(wait_for([&] { return hands.press("xpauseOK"); }));
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_P(PausedProgram, AMoveByADistanceThatWasRefusedEndsWhereItWouldHave) {
  start_all();
  execute(
      "MOVE/PROBE; 50, 40, 20\nB = DEFINE/CIRCLE; 50, 40, 0, 0, 0, 1, 20, INNER\n"
      "REPORT/FEATURE; B, D, , SCREEN\nMOVE/RELATIVE; 0, 0, 30\n");
  question("PPVScreen");
  at_machine("jog 5 5 20\n");
  EXPECT_TRUE(wait_for([&] { return hands.press("xresOK"); }));
  question("PauseScreen");
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", "PauseESC");
  EXPECT_EQ(next_state(), kErrAborted);
  answer("ErrorRecScreen", "xerrJUMP2LINE");
  EXPECT_EQ(next_state(), kHasContinued);
  answer("jump2line_entry", "xjumpOK");
  answer("msge_manage", "msgeOK");
  EXPECT_THAT(question("PauseScreen"), HasSubstr("move the probe to\n50.000 40.000 50.000?"));
}

// The brand controller gives up a move that a pause has stopped.
struct OwnPausedProgram : PausedProgram {};
INSTANTIATE_TEST_SUITE_P(, OwnPausedProgram, testing::Values(true));

TEST_P(OwnPausedProgram, DoesntFinishAMoveFromElsewhere) {
  start_all("", {"--real-speed"});
  execute("MOVE/PROBE; 700, 100, 200\nMOVE/PROBE; 700, 100, 100\n");
  await_traffic("GAX6ACFC0");
  pause_and_jog("jog 5 5 20\n");
  expect_the_ways_on("Line 1: MOVE/PROBE;700,100,200");
}

TEST_F(MachineInWindow, AMoveThatAPauseStoppedIsNotTakenAsMade) {
  start_all("", {"--real-speed"});
  execute("MOVE/PROBE; 90000, 0, 700\n");
  await_traffic("MOVABS 9");
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", "PauseOK");
  expect_to_stop_with(kErrAborted);
  execute(kMeasureHole);  // the machine is ready for the next part
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("D 20.000");
}

// Without the pop-up, as in all other tests, a missed touch is an error at once.
class MissedTouch : public MachineInWindow {
 protected:
  MissedTouch() { install("pointpopup", "/u/qt7/xeq/pointpopup.exe"); }
  static int process_of_popup() {
    return std::atoi(output_of("pgrep -P " + std::to_string(cv()->link_process)).c_str());
  }
};

TEST_F(MissedTouch, IsTakenByHandAndTheProgramGoesOnScreenshot) {
  start_all("touch 3: miss");
  execute("MOVE/PROBE; 50, 40, 20\nHOLE = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\n" +
          std::string(kWriteDiameter));
  EXPECT_THAT(question("PointNotFound"), HasSubstr("found no surface"));
  EXPECT_TRUE(hands.is_on_top("pointOK"));
  picture("missed-touch");
  hands.press("pointOK");  // too early
  tell_machine("touch 50 43 -5  -1 0 0\n");
  answer("PointTaken", "pointOK");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("D 20.000");
}

TEST_F(MissedTouch, IsAskedForThoughAnotherWindowHoldsThePointer) {
  start_all("touch 1: miss\ntouch 1: delay 4000");
  execute(kMeasureHole);
  EXPECT_TRUE(wait_for([&] { return hands.press("xHELP"); }));
  await_traffic(own ? "21GB" : "PROBE");
  tell_machine("delay 0\n");
  answer("PointNotFound", "pointABORT");
  EXPECT_EQ(next_state(), kErrServo);
}

TEST_F(MissedTouch, IsAnErrorWhenThePopupIsAbortedOrLostAndEndsWithTheProgram) {
  start_all("touch 1: miss\ntouch 2: miss\ntouch 3: miss\ntouch 4: miss");
  ASSERT_EQ(GetAttachedSys(0), 0);
  execute(kMeasureHole);
  answer("PointNotFound", "pointABORT");
  expect_to_stop_with(kErrServo);

  execute(kMeasureHole);
  question("PointNotFound");
  kill(process_of_popup(), SIGKILL);
  expect_to_stop_with(kErrServo);

  execute(kMeasureHole);
  question("PointNotFound");
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_FALSE(hands.sees("pointABORT"));

  execute("ON_ERROR/GENERAL; GONE\n" + kMeasureHole +
          "GONE = FILE/WRITE; SCREEN, \"error %d\", SYSTEM.ERROR\n");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("error " + std::to_string(kErrMissedTouch));
  detach_status_segment();
}

TEST_F(MachineInWindow, TheMonitorShowsTheInstanceUntilItEnds) {
  start_all();
  const std::string command =
      "echo 0 | " + built_program("cvmon") + " > " + tree("/monitor").string() + " &";
  ASSERT_EQ(std::system(command.c_str()), 0);
  const auto shows = [&](const char* text) {
    return wait_for([&] { return tree.read("/monitor").find(text) != std::string::npos; });
  };
  execute("MOVE/PROBE; 12, 34, 56\nPROGRAM/PAUSE; \"Look\"\n");
  EXPECT_TRUE(shows("\033[1;0HX =    12.0000   Y =    34.0000   Z =    56.0000\033[0K\n"));
  EXPECT_TRUE(shows("LearnMode = DV_EXECUTE"));
  run("xstop");
  EXPECT_TRUE(shows("Message system disappeared!!!\n"));
  program = 0;
}

TEST_F(MachineInWindow, AnInterruptEndsTheControllersProcessesToo) {
  start_all();
  int port = 0;
  std::ifstream("/proc/" + std::to_string(program) + "/task/" + std::to_string(program) +
                "/children") >>
      port;
  ASSERT_GT(port, 0);
  kill(program, SIGINT);
  EXPECT_TRUE(wait_for([&] { return ended(program) && ended(port); }));
}

// The command behind ./run, where there is no display.
TEST_F(RunningMachine, OneCommandRunsAProgramWithAllProcessesAndTellsHowItWent) {
  install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
  install("msgserver", "/u/qt7/xeq/msgserver");
  const auto outcome = [&](const std::string& text, const std::string& reply = "8") {
    tree.write("/temp/p.txt", text);
    return output_of("cd " + tree("/temp").string() + "; echo " + reply + " | env -u DISPLAY " +
                     test::build_path("bin") + "/run_in_window p.txt 2>&1; echo status $?");
  };
  EXPECT_THAT(outcome("QUALIFY/DIAMETER; TIP1, 6\nN = TEXT/PROMPT;{\nHow many hits?\n}\n"
                      "HOLE = GEOM/CIRCLE; , INNER, N, 50, 40, -5, 20\nDONE/;\n"
                      "REPORT/FEATURE; HOLE, D, , SCREEN\n"),
              testing::EndsWith("HOLE       D      20.000\nstatus 0\n"));
  EXPECT_THAT(tree.read("/u/tmp/traffic"), HasSubstr("< POINT"));
  tree.write("/u/qt7/usr_data/template/ONE", "LOT <@@@>\n");
  EXPECT_THAT(outcome("FILE/PART_HEADER; ONE\n", "8ü"), testing::EndsWith("LOT <8ü >\nstatus 0\n"));
  EXPECT_THAT(outcome("FILE/PART_HEADER; PART\n"), testing::EndsWith("part header\nstatus 1\n"));
  EXPECT_THAT(outcome("V1=NOSUCH+1\n"),
              testing::EndsWith(": NOSUCH (-29)\n  V1=NOSUCH+1\nstatus 1\n"));
  expect_nothing_left();
}

}  // namespace
}  // namespace qt7::test
