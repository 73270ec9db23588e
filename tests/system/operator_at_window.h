// The measuring program with its window on a virtual display. The test is the operator shell, and
// the operator who waits for what the window asks and presses its buttons.
#pragma once
#include <chrono>
#include <thread>

#include "sim/operator/hands.h"
#include "sim/operator/shell.h"
#include "sim/operator/virtual_display.h"
#include "tests/system/followed_journal.h"
#include "tests/system/running_machine.h"

namespace qt7::test {

class OperatorAtWindow : public RunningMachine, public FollowedJournal {
 protected:
  static constexpr const char* kText = "/u/qt7/part/PLATE/program/llf";

  explicit OperatorAtWindow(bool with_own = std::getenv("QT7_TEST_OWN"))
      : RunningMachine(with_own), FollowedJournal(tree("/journal")) {
    install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
    setenv(kJournalVariable, tree("/journal").c_str(), 1);
  }
  ~OperatorAtWindow() override {
    unsetenv(kJournalVariable);
    if (program) end_window();
  }

  void end_window() {
    send(pass_through(program, kGentleKill));
    EXPECT_TRUE(wait_for([&] { return ended(program); }));
    run("xstop");
    expect_nothing_left();
    program = 0;
  }

  // The process id of the server.
  int start_window(int32_t option_word) {
    const int server = start_server();
    program = ask(start_request(option_word, own ? kOwnServo : kVarel)).other_pid;
    EXPECT_EQ(next_state(), kIsIdle);
    return server;
  }
  int next_state() { return next(kProgramStatus).get<StatusData>().state; }
  void execute(const std::string& text) {
    EXPECT_EQ(sim::store_program("PLATE", text), 0);
    ServerMessage message = pass_through(program, kExecuteProgram);
    auto data = message.get<PassThroughData>();
    data.process_part = 3;  // compile and execute
    message.set(data);
    send(message);
    EXPECT_EQ(next_state(), kIsExecuting);
  }

  // Until the screen's buttons act; what it asks.
  std::string question(const char* screen) {
    JournalEntry entry;
    EXPECT_TRUE(wait_for([&] { return read_journal(entry); })) << "no question " << screen;
    EXPECT_EQ(entry.screen, screen) << entry.text;
    return entry.text;
  }
  // Who clicks with the display's own pointer has seen the question first; earlier clicks are
  // dropped.
  static void read_it() { std::this_thread::sleep_for(std::chrono::milliseconds(700)); }
  bool asks_again() {
    JournalEntry entry;
    return read_journal(entry);
  }
  void answer(const char* screen, const char* button) {
    question(screen);
    // The question may be told a moment before the display shows its button.
    EXPECT_TRUE(wait_for([&] { return hands.press(button); })) << button;
  }
  void await_text(const std::string& text) {
    JournalEntry entry;
    EXPECT_TRUE(
        wait_for([&] { return read_journal(entry) || written.find(text) != written.npos; }));
    EXPECT_NE(written.find(text), written.npos) << written << entry.screen << entry.text;
  }
  // The operator reads the error and stops the program.
  void expect_to_stop_with(int error) {
    EXPECT_EQ(next_state(), error);
    answer("ErrorRecScreen", "xerrABORT");
    EXPECT_EQ(next_state(), kHasContinued);
    EXPECT_EQ(next_state(), kIsIdle);
  }

  sim::VirtualDisplay display;
  sim::Hands hands;
  int program = 0;
};

}  // namespace qt7::test
