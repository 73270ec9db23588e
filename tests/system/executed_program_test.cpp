// A part program is executed in the window, as the operator shell asks for it, and the operator
// answers with the mouse.
#include "tests/support/virtual_display.h"
#include "tests/support/vocabulary.h"
#include "tests/system/mouse.h"
#include "tests/system/running_system.h"

namespace qt7::test {
namespace {

constexpr int kVrx = 3;
constexpr const char* kText = "/u/qt7/part/PLATE/program/llf";
constexpr int kNoSuchCommand = -7, kNoSuchFeature = -29, kAborted = -197;

class ExecutedProgram : public RunningSystem {
 protected:
  ExecutedProgram() {
    copy_settings(tree);
    copy_vocabulary(tree);
    install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
    for (const char* folder :
         {"program", "info", "buffer", "feature", "contour", "formraw", "plot", "stat", "cad"})
      std::filesystem::create_directories(tree("/u/qt7/part/PLATE") / folder);
    start_server();
    program = ask(start_request(2, kVrx)).other_pid;
    EXPECT_EQ(next_state(), kIsIdle);
  }
  ~ExecutedProgram() override {
    send(pass_through(program, kGentleKill));
    EXPECT_TRUE(wait_for([&] { return ended(program); }));
    run("xstop");
    expect_nothing_left();
  }

  int next_state() { return next(kProgramStatus).get<StatusData>().state; }
  void execute(const std::string& text) {
    tree.write(kText, text);
    ServerMessage message = pass_through(program, kExecuteProgram);
    auto data = message.get<PassThroughData>();
    data.process_part = 3;
    message.set(data);
    send(message);
    EXPECT_EQ(next_state(), kIsExecuting);
  }
  // A button may still be off while its window comes up: until the program tells a state. A second
  // button answers the question that the first one asks.
  int click(int x, int y, int answer_x = 0, int answer_y = 0) {
    ServerMessage message;
    EXPECT_TRUE(wait_for([&] {
      mouse.click(x, y);
      if (answer_x) mouse.click(answer_x, answer_y);
      return shell.receive(message, 3000) == 0 && message.code == kProgramStatus;
    }));
    return message.get<StatusData>().state;
  }

  VirtualDisplay display;
  Mouse mouse;
  int program = 0;
};

TEST_F(ExecutedProgram, IsIdleAfterItsEndAndAfterAnErrorThatTheOperatorGivesUp) {
  const std::string text = "V1=2+3\nENDOF/PROGRAM;\n";
  execute(text);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(std::string(kText) + ".000"), text);

  execute("V1=2+3\nNOSUCH/THING;1\nV2=4\nENDOF/PROGRAM;\n");
  EXPECT_EQ(next_state(), kNoSuchCommand);
  EXPECT_NE(tree.read(kText).find("\n? NOSUCH/THING;1\n"), std::string::npos);
  EXPECT_EQ(click(28, 498), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(ExecutedProgram, EndsWhenTheShellTerminatesIt) {
  execute("A = FILE/WRITE; SCREEN, \".\"\nGOTO/; A\n");
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  execute("NOSUCH/THING;1\n");
  EXPECT_EQ(next_state(), kNoSuchCommand);
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  execute("V1=1\n");
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(ExecutedProgram, PausesAndGoesOn) {
  execute("A = FILE/WRITE; SCREEN, \".\"\nGOTO/; A\n");
  EXPECT_EQ(click(94, 26), kHasPaused);
  EXPECT_EQ(click(692, 495), kHasContinued);
}

TEST_F(ExecutedProgram, GoesOnAtTheChosenLine) {
  execute("V1=NOSUCH+1\nENDOF/PROGRAM;\n");
  EXPECT_EQ(next_state(), kNoSuchFeature);
  EXPECT_EQ(click(454, 394), kHasContinued);  // to the list, where the failed line is chosen
  EXPECT_EQ(click(770, 568, 692, 495), kNoSuchFeature);
  EXPECT_EQ(click(28, 498), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(ExecutedProgram, WaitsBeforeEachCommandUntilTheOperatorEscapes) {
  execute("STEP/STATE; ON\nV1=1\nENDOF/PROGRAM;\n");
  EXPECT_EQ(click(110, 495), kAborted);
  EXPECT_EQ(click(28, 498), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
}

}  // namespace
}  // namespace qt7::test
