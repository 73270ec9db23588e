// The measuring program with its window, as the operator shell starts, uses and ends it.
#include <gmock/gmock.h>

#include <utility>

#include "tests/system/operator_at_window.h"

namespace qt7::test {
namespace {

// The fixture asks a program that still runs to end, and expects that nothing is left of it.
using MeasuringWindow = OperatorAtWindow;

TEST_F(MeasuringWindow, IsIdleAfterTheStartAndEndsOnRequest) {
  ASSERT_TRUE(display.is_ready());
  start_window(2);
  EXPECT_TRUE(hands.sees("mainHELP"));
}

TEST_F(MeasuringWindow, TheBuildForTheOwnProtocolNeedsNoParametersAtADesk) {
  name_controller("T&K");
  start_server();
  program = start_measuring(2);
  execute("FILE/WRITE; SCREEN, \"%g\", 2+3\n");
  await_text("5");
}

TEST_F(MeasuringWindow, AtAMachineThatBuildSaysThatItLacksItsParametersAndEnds) {
  name_controller("T&K");
  start_server();
  const int lacking = ask(start_request(0)).other_pid;
  EXPECT_NE(question("msge_manage").find("syspar.bin"), std::string::npos);
  EXPECT_TRUE(hands.press("msgeOK"));
  EXPECT_TRUE(wait_for([&] { return ended(lacking); }));
  run("xstop");
  expect_nothing_left();
}

TEST_F(MeasuringWindow, SaysThatItsInterfaceFilesAreIncomplete) {
  std::filesystem::remove(tree("/u/qt7/xeq/jump.uid"));
  EXPECT_THAT(output_of(built_program("VRXQT7") + " 2"),
              testing::HasSubstr("mrm_init: A part of the screen is missing"));
}

TEST_F(MeasuringWindow, AnInterruptEndsItInOrder) {
  start_window(2);
  tree.write("/u/tmp/Dbuf", "scratch");
  kill(program, SIGINT);
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  EXPECT_FALSE(tree.exists("/u/tmp/Dbuf"));
}

TEST_F(MeasuringWindow, EndsWhenTheServerWasKilled) {
  const int server = start_window(2);
  const int orphan = std::exchange(program, 0);
  kill(server, SIGKILL);
  EXPECT_TRUE(wait_for([&] { return ended(server); }));
  run("KILL_QT7IPC");  // removes its queue
  EXPECT_TRUE(wait_for([&] { return ended(orphan); }));
}

TEST_F(MeasuringWindow, ExecutesAPartProgram) {
  const std::string stored = std::string(kText) + ".R";
  tree.write(stored, "an earlier version");
  start_window(2);
  execute("V1=2+3\nENDOF/PROGRAM;\n");
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_NE(tree.read(stored), "an earlier version");
}

TEST_F(MeasuringWindow, ARunningProgramPausesGoesOnAndStops) {
  start_window(2);
  execute("LOOP/START; 100000000\nV1=2+3\nLOOP/END;\nENDOF/PROGRAM;\n");
  for (const auto& [request, state] : {std::pair{kPauseProgram, kHasPaused},
                                       {kContinueProgram, kHasContinued},
                                       {kTerminateProgram, kIsIdle}}) {
    send(pass_through(program, request));
    EXPECT_EQ(next_state(), state);
  }
}

TEST_F(MeasuringWindow, AnUnknownCommandIsShownAndKeptInTheText) {
  start_window(2);
  execute("V1=2+3\nNOSUCH/THING;1\nV2=4\nENDOF/PROGRAM;\n");
  const StatusData failed = next(kProgramStatus).get<StatusData>();
  EXPECT_EQ(failed.error, -7);
  EXPECT_EQ(tree.read(kText),
            "V1         =2+3\n? NOSUCH/THING;1\nV2         =4\n             ENDOF/PROGRAM;\n");
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(MeasuringWindow, OneCommandRunsATextInTheWindowAndStopsTheSystem) {
  install("msgserver", "/u/qt7/xeq/msgserver");
  tree.write("/hole pattern.txt", "V1=2+3\nENDOF/PROGRAM;\n");
  EXPECT_EQ(run("run_in_window", {"--desk", tree("/hole pattern.txt")}), 0);
  EXPECT_TRUE(tree.exists("/u/qt7/part/HOLE_PATTERN/program/llf"));
  EXPECT_EQ(run("run_in_window", {tree("/missing.txt")}), 1);
  expect_nothing_left();
}

TEST_F(MeasuringWindow, OneCommandPrintsIntoFilesAndSaysWhere) {
  for (const char* name : {"msgserver", "prtalert"})
    install(name, std::string("/u/qt7/xeq/") + name);
  for (const std::string name : {"dotprint", "laserprint", "vecplot"})
    for (const char* ending : {"", ".exe"}) install("dotprint", "/u/qt7/xeq/" + name + ending);
  const auto outcome = [&](const std::string& text) {
    tree.write("/temp/p.txt", text + "ENDOF/PROGRAM;\n");
    return output_of(built_program("run_in_window --desk --unattended ") +
                     tree("/temp/p.txt").string() + " 2>&1; echo status $?");
  };
  const std::string print = "FILE/WRITE; PRINTER, \"A line\\n\"\n";
  EXPECT_EQ(outcome(""), "status 0\n");
  EXPECT_EQ(outcome(print),
            "What was printed lies in " + tree("/temp/printer.prn").string() + "\nstatus 0\n");
  EXPECT_THAT(tree.read("/temp/printer.prn"), testing::EndsWith("\nA line\n\f"));

  std::filesystem::remove(tree("/temp/printer.prn"));
  std::filesystem::create_symlink("/dev/full", tree("/temp/printer.prn"));
  EXPECT_THAT(outcome(print), testing::ContainsRegex("Not all was printed.*status 1"));
  expect_nothing_left();
}

}  // namespace
}  // namespace qt7::test
