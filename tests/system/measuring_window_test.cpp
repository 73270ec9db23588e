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
  int next_state() { return next(kProgramStatus).get<StatusData>().state; }

  VirtualDisplay display;
};

TEST_F(MeasuringWindow, IsIdleAfterTheStartAndEndsOnRequest) {
  ASSERT_TRUE(display.is_ready());
  start_server();
  const int program = start_window();
  send(pass_through(program, kGentleKill));
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  run("xstop");
  expect_nothing_left();
}

TEST_F(MeasuringWindow, ExecutesAPartProgramOnRequest) {
  const std::string text = "V1=2+3\nENDOF/PROGRAM;\n";
  std::string stored;
  EXPECT_EQ(f_InitFiles("PLATE", "llf", stored), kErrFileMissing);
  tree.write(stored, "an earlier version");
  const std::string path = stored.substr(0, stored.size() - 2);
  tree.write(path, text);
  start_server();
  const int program = start_window();
  ServerMessage execute = pass_through(program, kExecuteProgram);
  auto request = execute.get<PassThroughData>();
  request.process_part = 3;  // compile and execute
  execute.set(request);
  send(execute);
  EXPECT_EQ(next_state(), kIsExecuting);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(path + ".000"), text);
  send(pass_through(program, kGentleKill));
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  run("xstop");
}

}  // namespace
}  // namespace qt7::test
