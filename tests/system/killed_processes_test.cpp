// Each process is killed at each step of start, run and stop. The others go on, the next start
// works, and nothing is left of queues, segments and semaphores.
#include "tests/system/running_system.h"

namespace qt7 {
namespace {

class KilledProcesses : public test::RunningSystem {
 protected:
  void stop_system(int server) {
    EXPECT_EQ(run("xstop"), 0);
    EXPECT_TRUE(test::wait_for([&] { return ended(server); }));
    expect_nothing_left();
  }
  // The process that the server started from this file, 0 when there is none.
  int child_of(int server, const std::string& program) {
    for (const int pid : started_by(server)) {
      std::ifstream command("/proc/" + std::to_string(pid) + "/cmdline");
      std::string name;
      std::getline(command, name, '\0');
      if (name == program || name + ".exe" == program) return pid;
    }
    return 0;
  }
};

TEST_F(KilledProcesses, StoppingEndsEverything) {
  const int server = start_server();
  const int program = start_measuring(0);
  EXPECT_EQ(run("xstop"), 0);
  EXPECT_EQ(next(kClose).status, kServerLeaves);
  EXPECT_TRUE(test::wait_for([&] { return ended(server) && ended(program); }));
  expect_nothing_left();
}

TEST_F(KilledProcesses, MeasuringProgramThatIsKilledIsReportedAndStartsAgain) {
  const int server = start_server();
  const int first = start_measuring(0);
  kill(first, SIGKILL);
  const ServerMessage notice = next(kStartMeasuring);
  EXPECT_EQ(notice.status, kProgramEnded);
  EXPECT_EQ(notice.other_pid, first);
  EXPECT_NE(start_measuring(0), first);
  stop_system(server);
}

TEST_F(KilledProcesses, MeasuringProgramThatNeverOpensItsSlotIsReported) {
  const int server = start_server();
  std::filesystem::remove(tree("/u/qt7/xeq/QT7.exe"));
  tree.write("/u/qt7/xeq/QT7.exe", "#!/bin/sh\nkill -9 $$\n");
  std::filesystem::permissions(tree("/u/qt7/xeq/QT7.exe"), std::filesystem::perms::owner_all);
  EXPECT_EQ(ask(start_request(2)).status, kNotStarted);
  stop_system(server);
}

TEST_F(KilledProcesses, MeasuringProgramThatHangsDoesNotHoldUpTheStop) {
  const int server = start_server();
  kill(start_measuring(0), SIGSTOP);
  stop_system(server);
}

// Every process at every step; then the system is stopped, after a new start where the server died.
TEST_F(KilledProcesses, AnyOfThemAtAnyStep) {
  enum Step { kStarting, kRunning, kStopping };
  for (const char* victim : {"msgserver", "thermcomp.exe", "QT7.exe"}) {
    for (const Step step : {kStarting, kRunning, kStopping}) {
      SCOPED_TRACE(std::string(victim) + " at step " + std::to_string(step));
      int server = start_server();
      send(start_request(0));
      int pid = server;
      const bool is_server = victim == std::string("msgserver");
      ASSERT_TRUE(
          test::wait_for([&] { return is_server || (pid = child_of(server, victim)) > 0; }));
      if (step != kStarting) next(kProgramStatus);
      if (step == kStopping) ask(request(kStopSystem));
      kill(pid, SIGKILL);
      if (is_server) {
        EXPECT_TRUE(test::wait_for([&] { return ended(server); }));
        server = start_server();
        start_measuring(0);
      }
      if (step != kStopping || is_server) run("xstop");
      EXPECT_TRUE(test::wait_for([&] { return ended(server); }));
      expect_nothing_left();
    }
  }
}

// A killed server can't clear up; the next one does, and so does the clean-up program.
TEST_F(KilledProcesses, MessageServerWhileAProgramRuns) {
  const int first = start_server();
  const int program = start_measuring(0);
  kill(first, SIGKILL);
  EXPECT_TRUE(test::wait_for([&] { return ended(first); }));
  ServerMessage stale = request(kStopSystem);
  send(stale);
  kill(program, SIGKILL);
  const int second = start_server();
  EXPECT_EQ(ask(request(68)).status, kUnknownCode) << "an old stop request doesn't count";
  start_measuring(2);
  stop_system(second);
}

TEST_F(KilledProcesses, MessageServerWhileItStops) {
  const int server = start_server();
  kill(start_measuring(0), SIGSTOP);
  send(request(kStopSystem));
  next(kStopSystem);
  kill(server, SIGKILL);
  EXPECT_TRUE(test::wait_for([&] { return ended(server); }));
  EXPECT_EQ(run("KILL_MSGSERVER"), 0);
  EXPECT_EQ(run("KILL_QT7IPC"), 0);
  expect_nothing_left();
}

TEST_F(KilledProcesses, MessageServerThatIsLeftOver) {
  const int server = start_server();
  EXPECT_EQ(run("msgserver"), 0) << "a second one on the same queue ends";
  EXPECT_FALSE(ended(server));
  EXPECT_EQ(run("KILL_MSGSERVER"), 0);
  EXPECT_TRUE(ended(server));
  EXPECT_EQ(run("KILL_QT7IPC"), 0);
  expect_nothing_left();
  EXPECT_EQ(run("xstop"), 1);
}

}  // namespace
}  // namespace qt7
