// Requests of the measuring program on a simulated machine, through the real processes.
#include <fcntl.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/startup.h"
#include "tests/support/fakes.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

class MeasuringProgram : public RunningMachine {
 protected:
  MeasuringProgram() { reset_controller_link(); }
  ~MeasuringProgram() override { fakes() = {}; }

  void begin(const std::string& part, const std::string& script = "",
             std::vector<std::string> options = {}) {
    start_machine(part, script, std::move(options));
    open_instance();
    ASSERT_EQ(fpxvaltalk(CCINIT), 0) << tree.read("/traffic");
    vtalk.probetype = 1;
    ASSERT_EQ(fpxvaltalk(CCCHANGEPROBE), 0);
    cv()->tip.data.prbdia = 2;
    ASSERT_EQ(fpxvaltalk(CCUPDATEPROBE), 0);
  }
  enum TableKind { kDriven = 1, kTurnedByHand = 2 };
  void fit_table(TableKind kind) {
    SettingsFile settings;
    ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
    settings.conf[setting::kRotaryTable].set(kind);
    ASSERT_EQ(settings.WriteSysConfigFile(kVarel), 1);
    ASSERT_EQ(InitConfigure(), 0);
  }
  int turn(double angle) {
    vtalk.W = angle;
    return fpxvaltalk(CCTABLEWRITE);
  }
  void aim(double x, double y, double z) {
    const double target[] = {x, y, z}, down[] = {0, 0, -1};
    std::copy_n(target, 3, vtalk.xyz);
    std::copy_n(down, 3, vtalk.ijk);
  }
  int go(double x, double y, double z) {
    aim(x, y, z);
    return fpxvaltalk(CCMACHMOVE);
  }
  int touch(double x, double y, double z) {
    aim(x, y, z);
    return fpxvaltalk(CCMEASMOVE);
  }
};

TEST_F(MeasuringProgram, TouchesArriveAsHitsOfTheRealSurface) {
  begin("plane 0 0 0.25 0 0 1\n");
  EXPECT_EQ(GETservovalue(own ? 38 : -1), own ? 10000 : 200);
  EXPECT_EQ(FlyCapable(), !own);
  ASSERT_EQ(go(10, 10, 20), 0);
  const auto start = std::chrono::steady_clock::now();
  constexpr int kTouches = 40;
  for (int i = 0; i < kTouches; ++i) ASSERT_EQ(touch(10 + 4 * i, 10, 1), 0) << i;
  ASSERT_EQ(CheckPoints(kTouches, 0), 0);
  RecordProperty("ms", static_cast<int>((std::chrono::steady_clock::now() - start) /
                                        std::chrono::milliseconds(1)));
  for (int i = 0; i < kTouches; ++i) {
    EXPECT_NEAR(GetPointAddr()[i].xyz[0], 10 + 4 * i, 1e-3);
    EXPECT_NEAR(GetPointAddr()[i].xyz[2], 1.25, 1e-3);
    EXPECT_EQ(GetPointAddr()[i].ijk[2], -1);
  }
  ASSERT_EQ(fpxvaltalk(CCVALMANUAL), 0);
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_NEAR(vtalk.xyz[0], 10 + 4 * (kTouches - 1), 1e-3);
}

TEST_F(MeasuringProgram, AMissedTouchStopsTheProgramAtItsLine) {
  begin("plane 0 0 0 0 0 1\n", "touch 2: miss");
  ASSERT_EQ(go(10, 10, 20), 0);
  vtalk.line = 5;
  ASSERT_EQ(touch(10, 10, 1), 0);
  vtalk.line = 6;
  int error = touch(12, 10, 1);
  if (!error) {
    vtalk.line = 9;  // the interpreter has gone on
    error = CheckPoints(2, 0);
  }
  EXPECT_EQ(error, kErrServo);
  EXPECT_EQ(vtalk.line, 6);
  EXPECT_FALSE(error_details().servo_error.empty());
  // After the error the machine obeys again.
  ASSERT_EQ(fpxvaltalk(CCDOPURGE), 0);
  ResetPB();
  ASSERT_EQ(go(10, 10, 20), 0);
  ASSERT_EQ(touch(14, 10, 1), 0);
  EXPECT_EQ(CheckPoints(1, 0), 0);
}

TEST_F(MeasuringProgram, ALineIsScannedByTheController) {
  begin("plane 0 0 0 0 0 1\n");
  ASSERT_EQ(go(10, 10, 20), 0);
  fakes().CheckForAction = [](const char*) { return cv()->jog_box_event == 19 ? -331 : 0; };
  std::vector<double> x;
  fakes().AppendMeasuredPoint = [&](const SetPoint& hit, int32_t, int) {
    EXPECT_NEAR(hit.xyz[2], 1, 0.01);
    x.push_back(hit.xyz[0]);
    return 2;
  };
  LPScanLineData = {};
  LineScan& scan = LPScanLineData;
  scan.first_length = scan.third_length = 2;
  scan.speed = 10;
  scan.plane_normal[1] = 1;
  scan.start = {{10, 10, 0}, {0, 0, 1}};
  scan.towards = {{20, 10, 0}, {0, 0, 1}};
  scan.end = {{30, 10, 0}, {0, 0, 1}};
  EXPECT_EQ(fpxvaltalk(CCSTARTSCANLPLINE), 0) << tree.read("/traffic");
  ASSERT_GE(x.size(), 5u) << tree.read("/traffic");
  EXPECT_NEAR(x.front(), 10, 0.01);
  EXPECT_NEAR(x.back(), 30, 2.01);
}

TEST_F(MeasuringProgram, ALineIsScannedByHand) {
  int events[2];
  ASSERT_EQ(pipe2(events, O_CLOEXEC), 0);
  const int input = dup(STDIN_FILENO);
  dup2(events[0], STDIN_FILENO);
  begin("plane 0 0 0 0 0 1\n");
  dup2(input, STDIN_FILENO);
  ASSERT_EQ(fpxvaltalk(CCSENDACTIVE), 0);
  // The operator goes on by 3 mm as soon as the counters show his last place.
  int place = 7;
  fakes().CheckForAction = [&](const char* who) {
    if (cv()->jog_box_event == 19) return -331;
    if (who != std::string("CheckPoints") || (place > 7 && cv()->counter_xyz[0] != place)) return 0;
    place += 3;
    dprintf(events[1], place > 40 ? "done\n" : "jog %d 10 1\n", place);
    return 0;
  };
  std::vector<double> x;
  fakes().AppendMeasuredPoint = [&](const SetPoint& hit, int32_t, int) {
    if (hit.xyz[2] == 1) x.push_back(hit.xyz[0]);
    return 2;
  };
  vtalk.scandelta[0] = -5;
  vtalk.scanrate = 50;
  EXPECT_EQ(fpxvaltalk(CCSTARTSCAN), 0) << tree.read("/traffic");
  EXPECT_GE(x.size(), 4u) << tree.read("/traffic");
  for (std::size_t i = 1; i < x.size(); ++i) EXPECT_EQ(x[i] - x[i - 1], 6);
  for (const int descriptor : {events[0], events[1], input}) close(descriptor);
}

TEST_F(MeasuringProgram, ATableHaltedBelowZeroStaysThereDuringTheNextMoves) {
  fit_table(kDriven);
  begin("plane 0 0 0 0 0 1\ntable 0 0 0\n", "", {"--real-speed"});
  ASSERT_EQ(turn(190), 0);
  ASSERT_TRUE(wait_for(
      [&] { return tree.read("/traffic").find(own ? "GE" : "-170") != std::string::npos; }));
  std::this_thread::sleep_for(std::chrono::milliseconds(300));  // the turn takes nearly 4 s
  ASSERT_EQ(fpxvaltalk(CCDOPURGE), 0);
  ASSERT_EQ(go(100, 100, 99), 0);
  ASSERT_EQ(fpxvaltalk(CCVALWAIT), 0);
  const double angle = cv()->table_angle;
  EXPECT_GT(angle, 190);
  double furthest = 0;
  fakes().CheckForAction = [&](const char*) {
    furthest = std::max(furthest, std::abs(std::remainder(cv()->counter_table - angle, 360)));
    return 0;
  };
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  ASSERT_EQ(go(100, 100, 98), 0);
  ASSERT_EQ(fpxvaltalk(CCVALWAIT), 0);
  EXPECT_LT(furthest, 20) << "it has turned right round\n" << tree.read("/traffic");
}

TEST_F(MeasuringProgram, ANewLinkKnowsWhereTheOperatorHasTurnedTheTable) {
  fit_table(kTurnedByHand);
  begin("plane 0 0 0 0 0 1\n");
  ASSERT_EQ(turn(90), 0);
  ASSERT_EQ(fpxvaltalk(CCVALWAIT), 0);
  kill(cv()->link_process, SIGKILL);
  ASSERT_EQ(fpxvaltalk(CCVALWAIT), kErrServo);
  ASSERT_EQ(fpxvaltalk(CCDOPURGE), 0);
  ASSERT_EQ(touch(10, 10, 1), 0);
  ASSERT_EQ(CheckPoints(1, 0), 0);
  EXPECT_EQ(GetPointAddr()[0].table_angle, 90);
  EXPECT_EQ(cv()->table_angle, 90);
}

TEST_F(MeasuringProgram, TheHeadTurnsAloneAndWithTheAxes) {
  begin("plane 0 0 0 0 0 1\n");
  vtalk.wrist = 1;
  ASSERT_EQ(fpxvaltalk(CC_U9), 0);
  double* wanted = cv()->tip.data.wrist;
  wanted[0] = 90;
  wanted[1] = -45;
  ASSERT_EQ(fpxvaltalk(CCMOVEWRIST), 0) << tree.read("/traffic");
  wanted[0] = 15;
  aim(5, 6, 50);
  ASSERT_EQ(fpxvaltalk(CCALLMOVE), 0) << tree.read("/traffic");
  ASSERT_EQ(fpxvaltalk(CCVALWAIT), 0);
  ASSERT_EQ(fpxvaltalk(CCVALMANUAL), 0);
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_NEAR(vtalk.xyz[1], 6, 1e-3);
  EXPECT_EQ(vtalk.AB[0], 15);
  EXPECT_EQ(vtalk.AB[1], -45);
  EXPECT_EQ(vtalk.probetype, 1);
}

}  // namespace
}  // namespace qt7::test
