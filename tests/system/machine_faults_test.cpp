// What a shop meets while the window runs a program: a process dies, the line fails, the operator
// stops the machine at the worst moment.
#include <gmock/gmock.h>
#include <termios.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/ipc/machine_hold.h"
#include "tests/system/machine_in_window.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

class MachineFaults : public MachineInWindow {
 protected:
  std::size_t traffic_size() { return tree.read("/traffic").size(); }
  void await_hold(std::size_t from) { await_traffic(own ? "m40" : "> ^Z", from); }
  // It takes seconds, at the machine's real speed.
  void begin_long_move() {
    const std::size_t before = traffic_size();
    execute("MOVE/PROBE; 900, 900, 700\nMOVE/PROBE; 900, 900, 699\n");
    await_traffic(own ? "X895440" : "MOVABS 900", before);
  }
  void expect_message_and_stop(const char* text) {
    EXPECT_EQ(next_state(), kErrServo);
    EXPECT_THAT(question("ErrorRecScreen"), HasSubstr(text));
    hands.press("xerrABORT");
    EXPECT_EQ(next_state(), kHasContinued);
    EXPECT_EQ(next_state(), kIsIdle);
  }
  void expect_next_run_to_work() {
    written.clear();
    execute(kMeasureHole);
    EXPECT_EQ(next_state(), kIsIdle);
    await_text("D 20.000");
  }
};

TEST_F(MachineFaults, WhenALinkProcessDiesTheMachineIsHeldAndTheNextRunWorks) {
  start_all("", {"--real-speed"});
  ASSERT_EQ(GetAttachedSys(0), 0);
  const struct {
    int port, link;
  } signals[] = {{SIGKILL, 0}, {0, SIGKILL}, {SIGKILL, SIGKILL}, {0, SIGINT}, {0, SIGSTOP}};
  for (const auto& signal : signals) {
    SCOPED_TRACE(&signal - signals);
    begin_long_move();
    const std::size_t before = traffic_size();
    const int port = cv()->port_process, link = cv()->link_process;
    ASSERT_TRUE(port > 1 && link > 1);
    kill(link, signal.link), kill(port, signal.port);
    await_hold(before);
    expect_message_and_stop("link to the controller was lost");
    EXPECT_TRUE(ended(port) && ended(link));
  }
  expect_next_run_to_work();
  const std::size_t before = traffic_size();
  kill(cv()->link_process, SIGTERM);
  if (!own) await_traffic("> ENABLE GEO", before);  // which the first link process had found on
  detach_status_segment();
}

TEST_F(MachineFaults, ALineThatIsHungUpIsReportedUntilItIsBack) {
  start_all("touch 2: hangup");
  for (int run = 0; run < 2; ++run) {
    execute(kMeasureHole);
    expect_message_and_stop("link to the controller was lost");
  }
  tell_machine("connect\n");
  EXPECT_TRUE(wait_for([&] { return std::filesystem::exists(tree("/dev/M_SERVO")); }));
  expect_next_run_to_work();
}

TEST_F(MachineFaults, ALineThatIsHungUpWhileAHitByHandIsAwaitedIsNamed) {
  start_all();
  execute("P = GEOM/POINT;\nMANUAL/HITS; 1\nDONE/;\n");
  question("MeasureScreen");
  at_machine("hangup\n");
  EXPECT_THAT(question("Prte_manage"), HasSubstr("link to the controller was lost"));
}

TEST_F(MachineFaults, TheOperatorNeedNotWaitOnceALostLineIsBack) {
  start_all();
  execute("P = GEOM/POINT;\nMANUAL/HITS; 1\nDONE/;\n");
  question("MeasureScreen");
  at_machine("hangup\n");
  question("Prte_manage");
  hands.press("prterrOK");
  question("Prte_manage");  // it is still away
  tell_machine("connect\n");
  EXPECT_TRUE(wait_for([&] { return std::filesystem::exists(tree("/dev/M_SERVO")); }));
  const std::size_t before = traffic_size();
  hands.press("prterrOK");
  await_traffic("> ", before);
}

TEST_F(MachineFaults, AfterAnEmergencyStopTheMissingHitIsStillTaken) {
  start_all();
  execute("HOLE = GEOM/CIRCLE; XY_PLANE\nMANUAL/HITS; 4\n" + std::string(kWriteDiameter));
  question("MeasureScreen");
  at_machine("touch 50 40 -5  1 0 0\ntouch 50 40 -5  0 1 0\ntouch 50 40 -5  -1 0 0\n");
  at_machine("estop\n");
  EXPECT_THAT(question("Prte_manage"), HasSubstr("emergency stop"));
  tell_machine("release\n");
  hands.press("prterrOK");
  EXPECT_TRUE(wait_for([&] { return !hands.sees("prterrOK"); }));
  at_machine("");
  EXPECT_TRUE(hands.sees("xmeasTAKEN"));
  at_machine("touch 50 40 -5  0 -1 0\n");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("D 20.000");
}

TEST_F(MachineFaults, AnAbortWhileTheWristTurnsLeavesTheProbeOn) {
  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
  settings.conf[setting::kMotorWrist].set(1);
  ASSERT_EQ(settings.WriteSysConfigFile(kVarel), 1);
  start_all("", {"--real-speed"});
  execute("MOVE/WRIST; 105, 180\n"), answer("PauseScreen", "xpauseOK");
  await_traffic(own ? "u41Av708" : "PRBHTY");
  const std::size_t before = traffic_size();
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", own ? "PauseESC" : "PauseOK");
  expect_to_stop_with(kErrAborted);
  await_traffic(own ? "M62" : "PRBTYP TP2", before);
}

TEST_F(MachineFaults, AnAbortAmidManyQueuedTouchesComesToItsEnd) {
  start_all("", {"--real-speed"});
  execute("MOVE/PROBE; 50, 40, 20\nHOLE = GEOM/CIRCLE; , INNER, 200, 50, 40, -5, 20\nDONE/;\n");
  await_traffic(own ? "21GB" : "> PROBE");
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", "PauseESC");
  expect_to_stop_with(kErrAborted);
}

// Each would take the other's replies, and a hold would stop the other's machine.
TEST_F(MachineFaults, ALineThatAnotherInstallationUsesIsLeftAlone) {
  start_machine(kPlate);
  const int line = open(tree("/dev/M_SERVO").c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC);
  ASSERT_TRUE(claim_line(line));
  start_server();
  program = ask(start_request(0, own ? kOwnServo : kVarel)).other_pid;
  EXPECT_THAT(question("msge_manage"), HasSubstr("Another program uses the controller's line"));
  EXPECT_EQ(tree.read("/traffic"), "");
  hands.press("msgeOK");
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  run("xstop");
  program = 0;
  close(line);
}

TEST_F(MachineFaults, TheLineNeverEchoes) {
  start_all();
  const int line = open(tree("/dev/M_SERVO").c_str(), O_RDWR | O_NOCTTY);
  const std::size_t before = traffic_size();
  kill(program, SIGINT);
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  await_hold(before);
  termios settings;
  ASSERT_EQ(tcgetattr(line, &settings), 0);
  EXPECT_FALSE(settings.c_lflag & ECHO);
  close(line);
}

}  // namespace
}  // namespace qt7::test
