// The measuring program with its window, as the operator shell starts, uses and ends it.
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/file_kinds.h"
#include "tests/support/virtual_display.h"
#include "tests/support/vocabulary.h"
#include "tests/system/running_system.h"

namespace qt7::test {
namespace {

constexpr int kVrx = 3;

class MeasuringWindow : public RunningSystem {
 protected:
  MeasuringWindow() {
    copy_settings(tree);
    copy_vocabulary(tree);
    install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
  }
  int start_window() {
    const ServerMessage started = ask(start_request(2, kVrx));
    EXPECT_EQ(started.status, kDone);
    EXPECT_EQ(next_state(), kIsIdle);
    return started.other_pid;
  }
  // Stores the program's text, and its path in text_path.
  void store(const std::string& text) {
    std::string stored;
    EXPECT_EQ(f_InitFiles("PLATE", "llf", stored), kErrFileMissing);
    tree.write(stored, "an earlier version");
    text_path = stored.substr(0, stored.size() - 2);
    tree.write(text_path, text);
  }
  void execute(int program) {
    ServerMessage message = pass_through(program, kExecuteProgram);
    auto request = message.get<PassThroughData>();
    request.process_part = 3;  // compile and execute
    message.set(request);
    send(message);
    EXPECT_EQ(next_state(), kIsExecuting);
  }
  void end(int program) {
    send(pass_through(program, kGentleKill));
    EXPECT_TRUE(wait_for([&] { return ended(program); }));
    run("xstop");
  }
  int next_state() { return next(kProgramStatus).get<StatusData>().state; }

  VirtualDisplay display;
  std::string text_path;
};

TEST_F(MeasuringWindow, IsIdleAfterTheStartAndEndsOnRequest) {
  ASSERT_TRUE(display.is_ready());
  start_server();
  end(start_window());
  expect_nothing_left();
}

TEST_F(MeasuringWindow, AnInterruptEndsItInOrder) {
  start_server();
  const int program = start_window();
  tree.write("/u/tmp/Dbuf", "scratch");
  kill(program, SIGINT);
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  EXPECT_FALSE(tree.exists("/u/tmp/Dbuf"));
  EXPECT_FALSE(tree.exists("/u/tmp/Dblock"));
  run("xstop");
  expect_nothing_left();
}

TEST_F(MeasuringWindow, EndsWhenTheServerWasKilled) {
  const int server = start_server();
  const int program = start_window();
  kill(server, SIGKILL);
  EXPECT_TRUE(wait_for([&] { return ended(server); }));
  run("KILL_QT7IPC");  // removes its queue
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
}

TEST_F(MeasuringWindow, ExecutesAPartProgram) {
  const std::string text = "V1=2+3\nENDOF/PROGRAM;\n";
  store(text);
  start_server();
  const int program = start_window();
  execute(program);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(text_path + ".000"), text);
  EXPECT_NE(tree.read(text_path + ".R"), "an earlier version");
  end(program);
}

TEST_F(MeasuringWindow, ARunningProgramPausesGoesOnAndStops) {
  store("LOOP/START; 100000000\nV1=2+3\nLOOP/END;\nENDOF/PROGRAM;\n");
  start_server();
  const int program = start_window();
  execute(program);
  for (const auto& [request, state] : {std::pair{kPauseProgram, kHasPaused},
                                       {kContinueProgram, kHasContinued},
                                       {kTerminateProgram, kIsIdle}}) {
    send(pass_through(program, request));
    EXPECT_EQ(next_state(), state);
  }
  end(program);
}

TEST_F(MeasuringWindow, AnUnknownCommandIsShownAndKeptInTheText) {
  store("V1=2+3\nNOSUCH/THING;1\nV2=4\nENDOF/PROGRAM;\n");
  start_server();
  const int program = start_window();
  execute(program);
  const StatusData failed = next(kProgramStatus).get<StatusData>();
  EXPECT_EQ(failed.error, -7);
  EXPECT_EQ(tree.read(text_path),
            "V1         =2+3\n? NOSUCH/THING;1\nV2         =4\n             ENDOF/PROGRAM;\n");
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  end(program);
}

TEST_F(MeasuringWindow, OneCommandRunsATextInTheWindowAndStopsTheSystem) {
  install("msgserver", "/u/qt7/xeq/msgserver");
  tree.write("/hole pattern.txt", "V1=2+3\nENDOF/PROGRAM;\n");
  EXPECT_EQ(run("run_in_window", {tree("/hole pattern.txt")}), 0);
  EXPECT_TRUE(tree.exists("/u/qt7/part/HOLE_PATTERN/program/llf.000"));
  EXPECT_EQ(run("run_in_window", {tree("/missing.txt")}), 1);
  expect_nothing_left();
}

}  // namespace
}  // namespace qt7::test
