// Requests of the measuring program on a simulated machine, through the real processes.
#include <chrono>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/link/controller.h"
#include "qt7/link/startup.h"
#include "tests/support/fakes.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

class MeasuringProgram : public RunningMachine {
 protected:
  MeasuringProgram() { reset_controller_link(); }
  ~MeasuringProgram() override { fakes() = {}; }

  void begin(const std::string& part, const std::string& script = "") {
    start_machine(part, script);
    open_instance();
    ASSERT_EQ(fpxvaltalk(CCINIT), 0) << tree.read("/traffic");
    vtalk.probetype = 1;
    ASSERT_EQ(fpxvaltalk(CCCHANGEPROBE), 0);
    cv()->tip.data.prbdia = 2;
    ASSERT_EQ(fpxvaltalk(CCUPDATEPROBE), 0);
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
  vtalk.line = 9;  // the interpreter has gone on
  if (!error) error = CheckPoints(2, 0);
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
