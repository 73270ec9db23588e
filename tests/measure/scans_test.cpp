// Scan programs run against a part whose shape the test knows, and go on after errors.
#include <cmath>
#include <sstream>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/scan/last_scans.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/scan/next_point.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"
#include "tests/interpreter/requests.h"

namespace qt7::test {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

const std::string kScans = "/u/qt7/part/P/contour/";

class ScanRuns : public Requests {
 protected:
  ScanRuns() {
    register_measuring_handlers();
    done_pause_ms() = 0;
    XdvPassthru = kExecuteProgram;
    vtalk = {};
    link_state.servo_kind = kVarel;
    fakes().CanDoDCC = [](char) { return 0; };
    fakes().fpxvaltalk = [this](int code) { return serve(code); };
  }
  ~ScanRuns() override { XdvPassthru = 0; }

  int serve(int code) {
    if (code == CCREADCOUNTER) position.copy_to(vtalk.xyz);
    if (code == CCMOVEDEFAULT) sent_approach = vtalk.prehit;
    if (code != CCMEASMOVE) return 0;
    if (++touches == missed_touch) return kErrServo;
    const Vec3 target = vtalk.xyz, direction = vtalk.ijk;
    Vec3 ball = target - sent_approach * direction;
    EXPECT_GT(gap(ball), ball_diameter / 2) << "touch " << touches << " starts in the part";
    EXPECT_GT(gap(target - vtalk.retract * direction), ball_diameter / 2) << touches;
    for (int i = 0; i < 100; ++i) ball = ball + 0.7 * (gap(ball) - ball_diameter / 2) * direction;
    worst_guess = std::max(worst_guess, touches > 1 ? length(ball - target) : 0);
    SetPoint hit;
    ball.copy_to(hit.xyz);
    direction.copy_to(hit.ijk);
    return PutPoint(hit);
  }

  // places: "X,Y,Z" of the features A, B, C and D. body: the lines between start and end of S.NOM.
  int scan(const std::vector<std::string>& places, const std::string& body,
           const std::string& call = "SCAN/PROFILE; S, XY_PLANE\n") {
    std::string text = "QUALIFY/DIAMETER; T, " + std::to_string(ball_diameter) + "\n";
    for (char name = 'A'; const std::string& place : places)
      text += name++ + (" = MEASURE/VALUES; " + place + ", 0,1,0, YES\n");
    tree.write(kScans + "S.NOM", "S.NOM = SCAN/START;\n" + body + "SCAN/END;\n");
    std::filesystem::remove(tree(kScans + "S.001"));
    EXPECT_EQ(GuiInter(PURGEFILES), 0);
    touches = 0;
    EXPECT_EQ(compile(text + call + "ENDOF/PROGRAM;\n"), 0) << gm->line;
    Misc.manordcc = !by_hand;
    gm->co = {};
    return GuiInter(EXECPREDCC);
  }
  // As the run loop does after the operator's choice.
  static int recover(int choice) {
    EXPECT_TRUE(ScanErrRecOptions() & choice);
    const int error = DoSync(gm->co, choice);
    return error ? error : GuiInter(EXECPREDCC);
  }

  std::string actual() { return tree.read(kScans + "S.001"); }
  std::vector<Vec3> points() {
    std::vector<Vec3> found;
    std::istringstream lines(actual());
    for (std::string line; std::getline(lines, line);)
      if (Vec3 p; std::sscanf(line.c_str(), " MEAS/; %lf, %lf, %lf", &p[0], &p[1], &p[2]) == 3)
        found.push_back(p);
    return found;
  }
  std::vector<double> along_x() {
    std::vector<double> x;
    for (const Vec3& point : points()) x.push_back(point[0]);
    return x;
  }
  static double value(const char* expression) {
    double result = -1;
    EXPECT_EQ(expr(expression, result), 0) << expression;
    return result;
  }

  std::function<double(const Vec3&)> gap = [](const Vec3& p) { return -p[1]; };  // to the part
  Vec3 position{0, -20, 50};
  double ball_diameter = 4, sent_approach = 2.54, worst_guess = 0;
  int touches = 0, missed_touch = 0;
  bool by_hand = false;
};

const std::vector<std::string> kStraight = {"0,0,0", "5,0,0", "10,0,0"};
const std::string kLine = "L = SCAN/LINE; 3, 1, 0, A, B, C, YES\nMEAS/; 1,2,3\nDONE/;\n";
const std::vector<std::string> kSquare = {"0,0,0", "20,0,0", "20,10,0", "0,10,0"};
const std::string kGrid = "L = SCAN/GRID; 5, 4, A, B, C, D, YES\nDONE/;\n";

TEST_F(ScanRuns, ALineHasItsPointsWhicheverTouchFails) {
  ASSERT_EQ(scan(kStraight, kLine), 0);
  EXPECT_THAT(along_x(), ElementsAre(0, 3, 6, 9, 10));
  EXPECT_EQ(last_scans.Cnt_Lastinp, "S.NOM");
  EXPECT_EQ(last_scans.Cnt_Lastout, "S.001");
  const std::string undisturbed = actual();
  for (missed_touch = 1; missed_touch <= 5; ++missed_touch) {
    ASSERT_EQ(scan(kStraight, kLine), kErrServo);
    EXPECT_EQ(sent_approach, 2.54);
    const int choices[] = {kRetryCommand, kNextCommand, kRestartScan, kRestartProfile};
    ASSERT_EQ(recover(choices[(missed_touch - 1) % 4]), 0) << missed_touch;
    EXPECT_EQ(actual(), undisturbed) << missed_touch;
    EXPECT_EQ(value("L.POINTS") + 10 * value("L.FIRST") + 100 * value("S.POINTS"), 515);
  }
}

TEST_F(ScanRuns, APointThatCameWithAnErrorIsNotTakenTwice) {
  fakes().CheckPoints = [this](int hits, int) { return hits && touches == 2 ? kErrServo : 0; };
  ASSERT_EQ(scan(kStraight, kLine), kErrServo);
  ASSERT_EQ(recover(kRetryCommand), 0);
  EXPECT_THAT(along_x(), ElementsAre(0, 3, 6, 9, 10));
}

TEST_F(ScanRuns, AFailedLineIsEndedOrTheScanGivenUp) {
  missed_touch = 3;
  ASSERT_EQ(scan(kStraight, kLine), kErrServo);
  ASSERT_EQ(recover(kEndScan), 0);
  EXPECT_THAT(along_x(), ElementsAre(0, 3));

  ASSERT_EQ(scan(kStraight, kLine), kErrServo);
  ASSERT_EQ(DoSync(gm->co, kAbortProfile), 0);
  EXPECT_EQ(SubLevel, 0);
  EXPECT_FALSE(tree.exists(kScans + "S.001") || tree.exists(kScans + "S.001.R"));
  std::string name;
  EXPECT_EQ(find_scan("S", name), kErrNotMeasured) << "nor do an earlier part's points answer";
}

TEST_F(ScanRuns, AfterAMissedTouchTheProgramGoesOnAtItsLabelWithoutTheScan) {
  fakes().fpxvaltalk = [this, touch = 0](int code) mutable {
    return code == CCMEASMOVE && ++touch == 2 ? 0 : serve(code);
  };
  fakes().CheckPoints = [told = false](int hits, int) mutable {
    if (NumberToBeReadPB() >= hits) return 0;
    return std::exchange(told, true) ? kErrMissingHits : kErrServo;
  };
  tree.write(kScans + "S.000", "S.000 = SCAN/START;\nMEAS/; 1,2,3, 0,1,0\nSCAN/END;\n");
  EXPECT_EQ(scan({}, "MEAS/; 1,-2,0, 0,1,0\nMEAS/; 2,-2,0, 0,1,0\nMOVE/PROBE; 2, -9, 0\n",
                 "ON_ERROR/ALL; GONE\nSCAN/PROFILE; S, XY_PLANE\nFILE/WRITE; SCREEN, \"no\"\n"
                 "GONE = FILE/WRITE; SCREEN, \"gone\"\nON_ERROR/RESET;\nC = GEOM/EMPTY;\n"
                 "RECALL/CONTOUR; S\n"),
            kErrNotMeasured);
  EXPECT_EQ(screen, "gone");
  EXPECT_EQ(explained_error(kErrNotMeasured), "S hasn't been measured on this part");
  EXPECT_FALSE(tree.exists(kScans + "S.001"));
}

TEST_F(ScanRuns, StoredPointsGoOnAtTheOneThatFailed) {
  const std::string stored =
      "L = SCAN/LINE; 3, 1, 0, A, B, C, NO\nMEAS/; 1,-2,0, 0,1,0\n! a note\nMEAS/; 2,-2,0, 0,1,0\n"
      "MEAS/; 3,-2,0, 0,1,0\nMEAS/; 4,-2,0, 0,1,0\nDONE/;\n";
  missed_touch = 3;
  ASSERT_EQ(scan(kStraight, stored), kErrServo);
  ASSERT_EQ(recover(kRetryCommand), 0);
  EXPECT_THAT(along_x(), ElementsAre(1, 2, 3, 4));
  EXPECT_EQ(value("L.POINTS"), 4);
  ASSERT_EQ(scan(kStraight, stored), kErrServo);
  ASSERT_EQ(recover(kNextCommand), 0);
  EXPECT_THAT(along_x(), ElementsAre(1, 2, 4));
}

TEST_F(ScanRuns, ARoundCamIsFollowedFromInsideAndOutside) {
  for (const double side : {1, -1})
    for (const double ball : {2, 4, 6, 8}) {
      ball_diameter = ball;
      gap = [side](const Vec3& p) { return side * (std::hypot(p[0], p[1]) - 20); };
      position = {20 + 10 * side, 0, 0};
      ASSERT_EQ(
          scan({"20,0,0", "20,5,0", "0,-20,0"}, "L = SCAN/LINE; 2, 0.5, 0, A, B, C, YES\nDONE/;\n"),
          0);
      const double radius = 20 + side * ball / 2;
      for (const Vec3& point : points()) EXPECT_NEAR(length(point), radius, 1e-4);
      EXPECT_NEAR(points().size(), 1.5 * D_PI * radius / 2, 3) << ball;
      EXPECT_LT(length(points().back() - Vec3(0, -radius, 0)), 0.5) << ball;
    }
}

TEST_F(ScanRuns, ALineThatMissesItsEndStopsAfterTwoRounds) {
  gap = [](const Vec3& p) { return std::hypot(p[0], p[1]) - 20; };
  position = {30, 0, 0};
  missed_touch = 1000;
  EXPECT_EQ(
      scan({"20,0,0", "20,5,0", "0,-30,0"}, "L = SCAN/LINE; 2, 0.5, 0, A, B, C, YES\nDONE/;\n"),
      kErrWithOwnText);
  EXPECT_NEAR(touches, 4 * D_PI * 22 / 2, 3);
  EXPECT_EQ(recover(kEndScan), 0);
  EXPECT_EQ(std::ssize(points()), touches);
}

TEST_F(ScanRuns, TheDepthIsThatOfTheFeaturesUnlessGiven) {
  for (const auto& [depth, z] : {std::pair{"0", 2.0}, {"5", 5.0}}) {
    const std::string body =
        std::string("L = SCAN/LINE; 3, 1, ") + depth + ", A,B,C, YES\nDONE/;\n";
    ASSERT_EQ(scan({"0,0,1", "5,0,2", "10,0,3"}, body), 0);
    for (const Vec3& point : points()) EXPECT_EQ(point[2], z);
  }
}

TEST_F(ScanRuns, AGridFollowsATwistedFaceAndResumes) {
  // Straight along X and along Y, so that a prediction from two points is exact.
  const auto top = [](double x, double y) { return 0.1 * y + 0.01 * x * y; };
  gap = [top](const Vec3& p) { return p[2] - top(p[0], p[1]); };
  ball_diameter = 8;
  ASSERT_EQ(scan(kSquare, kGrid, "SCAN/SURFACE; S\n"), 0);
  ASSERT_EQ(points().size(), 4u * 5);
  EXPECT_THAT(points()[5].v, Pointwise(DoubleNear(1e-5), {20.0, 10 / 3.0, 4 + top(20, 10 / 3.0)}));
  EXPECT_LT(worst_guess, 1.01) << "only the second line is a guess";
  const std::string undisturbed = actual();

  missed_touch = 13;
  fakes().fpxvaltalk = [this](int code) {
    if (touches == 13) worst_guess = 0;
    return serve(code);
  };
  ASSERT_EQ(scan(kSquare, kGrid, "SCAN/SURFACE; S\n"), kErrServo);
  ASSERT_EQ(recover(kRetryCommand), 0);
  EXPECT_EQ(actual(), undisturbed);
  EXPECT_LT(worst_guess, 1e-6);

  ASSERT_EQ(scan({"0,0,0", "1,0,0", "1,1,0", "0,1,0"}, kGrid), 0);
  EXPECT_EQ(points().size(), 2u * 2);
}

TEST_F(ScanRuns, WhatCannotBeScannedMovesNothing) {
  std::string speeds;
  for (int i = 0; i < 9; ++i) speeds += "SCAN/SPEED; 1, 5, B, 0, 1\n";
  const struct {
    std::string body;
    int error, slot;
  } cases[] = {{"L = SCAN/LINE; 0, 0, 0, A, B, C, YES\n", kErrSpacing, 0},
               {"L = SCAN/LINE; 1, 0, 0, A, A, C, YES\n", kErrDegenerate, -1},
               {"L = SCAN/GRID; 1, 0, A, B, C, D, YES\n", kErrSpacing, 1},
               {"L = SCAN/GRID; 1, 1, A, B, D, C, YES\n", kErrCornerOrder, -1},
               {"L = SCAN/MANUAL; 1, DISTANCE, 0\n", kErrSpacing, 2},
               {"L = SCAN/MANUAL; 1, AXES, 0, 0, 0\n", kErrAllSpacings, 4},
               {"EXEC/SUBROUTINE; X\n", kErrNotAllowedHere, -1},
               {speeds, kErrIndexRange, -1}};
  for (const auto& c : cases) {
    EXPECT_EQ(scan(kSquare, c.body), c.error) << c.body;
    EXPECT_TRUE(c.slot < 0 || gm->co.ar[c.slot].ArgError == c.error) << c.body;
    EXPECT_EQ(touches, 0);
  }
  EXPECT_EQ(scan({}, "", "S.NOM = SCAN/SURFACE; S\n"), kErrSameScanName);
  EXPECT_EQ(scan({}, "", "SCAN/SURFACE; OTHER\n"), kErrNoProgram);
  EXPECT_EQ(scan({}, "", "S = SCAN/START;\n"), kErrScanNotOpened);
  EXPECT_EQ(scan({}, "", "SCAN/END;\n"), kErrNoScanProgram);
  EXPECT_LT(scan({}, "MEAS/ 1 2\n"), 0);
  EXPECT_THAT(tree.read(kScans + "S.NOM"), HasSubstr("MEAS/ 1 2\n"));
}

TEST_F(ScanRuns, TheActualKeepsTextsAndTellsItsOwnBallAndUnit) {
  ASSERT_EQ(scan({},
                 "SCAN/SETUP; ENGLISH, SURFACE\nSCAN/REFERENCE; G, GRID, 2.0, 1.7\n"
                 "SCAN/DIAMETER; 0.5, NO\n!!SEQSTA 10\nTEXT/REMARK; {\none\ntwo\n}\n"
                 "MEAS/; 1, -0.25, 0, 0, 1, 0\n!!between\nMEAS/; 2, -0.25, 0, 0, 1, 0\n"),
            0);
  EXPECT_EQ(actual(),
            "S.001 = SCAN/START;\n SCAN/SETUP; ENGLISH, SURFACE\n SCAN/REFERENCE; G, GRID, 2, 1\n"
            " SCAN/DIAMETER; 0.15748, NO\n!!SEQSTA 10\n TEXT/REMARK; {\none\ntwo\n}\n"
            " MEAS/; 1, -0.07874, 0, 0, 1, 0\n!!between\n MEAS/; 2, -0.07874, 0, 0, 1, 0\n"
            " SCAN/END;\n");
  EXPECT_NEAR(worst_guess, 0, 1e-9) << "the target is the centre of our ball";
  EXPECT_EQ(cv()->inch, 0);
  EXPECT_FALSE(ScanInfo.nominal_diameter);
}

TEST_F(ScanRuns, NoFeatureComesOfAnActualThatWasNotWritten) {
  std::filesystem::create_directories(tree(kScans + "M.001/in_the_way"));
  EXPECT_LT(scan(kStraight, kLine, "M.001 = SCAN/PROFILE; S, XY_PLANE\n"), 0);
  double count = 0;
  EXPECT_NE(expr("M.POINTS", count), 0);

  XdvPassthru = 0;  // a run while learning measures no actual
  ASSERT_EQ(scan(kStraight, kLine, "M = SCAN/PROFILE; S, XY_PLANE\n"), 0);
  EXPECT_FALSE(tree.exists(kScans + "M.002"));
  EXPECT_EQ(value("S.POINTS"), 5);
}

TEST_F(ScanRuns, AFileWithSmallLettersIsFound) {
  tree.write(kScans + "newc.nom", "S = SCAN/START;\n" + kLine + "SCAN/END;\n");
  ASSERT_EQ(scan(kStraight, "", "SCAN/PROFILE; NEWC, XY_PLANE\n"), 0);
  EXPECT_EQ(value("NEWC.POINTS"), 5);
  EXPECT_TRUE(tree.exists(kScans + "NEWC.001"));
}

TEST_F(ScanRuns, PointsLearnedByHandAreAskedForOnce) {
  std::vector<int> asked;
  fakes().UpdateManual = [&](int hits) { return asked.push_back(hits), 0; };
  const std::string stored = "MEAS/; 1,2,3\nMEAS/; 2,2,3\nDONE/;\n";
  by_hand = true;
  ASSERT_EQ(scan(kStraight, "H = SCAN/MANUAL; 4, AXES, 0, 2, 0\n" + stored +
                                "L = SCAN/LINE; 3, 1, 0, A, B, C\n" + stored),
            0);
  EXPECT_THAT(asked, ElementsAre(2, 2));
  EXPECT_THAT(vtalk.scandelta, ElementsAre(1e10, 2, 1e10));
}

TEST_F(ScanRuns, TheControllerGetsItsLineOrTheStoredPointsAreTouched) {
  const std::string body =
      "SCAN/SPEED; 1, 5, B, 2, 3\nL = SCAN/LINE2; 2, 10, 4, 1.5, A, B, C, YES\n"
      "MEAS/; 7,-2,0, 0,1,0\nDONE/;\n";
  LineScan sent;
  fakes().fpxvaltalk = [&](int code) {
    if (code == CCSTARTSCANLPLINE) sent = LPScanLineData;
    return serve(code);
  };
  ASSERT_EQ(scan(kStraight, "SCAN/STOP; 1, 3\n" + body), 0);
  EXPECT_EQ(sent.stop_mode + 10 * sent.stop_length, 31);
  ASSERT_EQ(scan(kStraight, body), 0);
  EXPECT_EQ(sent.stop_mode + 10 * sent.stop_length, 0) << "of the scan before";
  EXPECT_THAT(sent.end.point, ElementsAre(10, 0, 1.5));
  EXPECT_THAT(sent.start.direction, ElementsAre(0, -1, 0));
  EXPECT_THAT(sent.plane_point, ElementsAre(0, 0, 1.5));
  EXPECT_EQ(sent.speed_changes, 1);
  EXPECT_EQ(LPScanLineData.speed_changes + touches, 0);

  link_state.servo_kind = kOwnServo;
  ASSERT_EQ(scan(kStraight, body), 0);
  EXPECT_THAT(along_x(), ElementsAre(7));
}

// It begins at the start each time: part of the contour never passes for all of it.
TEST_F(ScanRuns, AScanByTheControllerThatFailsBeginsAnew) {
  int fails_behind = 0, changes = 0;
  fakes().fpxvaltalk = [&](int code) {
    if (code != CCSTARTSCANLPLINE) return serve(code);
    changes = LPScanLineData.speed_changes;
    for (int x = 0; x < 5; ++x) {
      if (x == fails_behind) return fails_behind = -1, kErrServo;
      SetPoint hit;
      hit.xyz[0] = x;
      EXPECT_EQ(AppendScanPoint("test", hit, op::kMeasure, kForceMeasured, 0), kHitTaken);
    }
    return 0;
  };
  for (const auto& [taken, choice] :
       {std::pair{0, kRetryCommand}, {0, kNextCommand}, {0, kRestartScan}, {3, kRestartScan}}) {
    fails_behind = taken;
    ASSERT_EQ(scan(kStraight,
                   "SCAN/SPEED; 1, 5, B, 2, 3\nL = SCAN/LINE2; 2, 10, 4, 1.5, A, B, C, YES\n"
                   "MEAS/; 7,-2,0, 0,1,0\nDONE/;\n"),
              kErrServo);
    EXPECT_EQ((ScanErrRecOptions() & (kRetryCommand | kNextCommand)) == 0, taken > 0);
    ASSERT_EQ(recover(choice), 0);
    EXPECT_THAT(along_x(), ElementsAre(0, 1, 2, 3, 4)) << taken << ' ' << choice;
    EXPECT_EQ(value("L.POINTS"), 5);
    EXPECT_EQ(changes, 1) << "of speed";
  }
}

TEST_F(ScanRuns, BeginningAgainAndGivingUpLeadBackToTheCoordinatesOfTheCall) {
  const std::string body = "V=A.X\nSCAN/SETUP; METRIC, PROFILE\nALIGN/MOVE; 10,0,0\n" + kLine +
                           "ALIGN/MOVE; -10,0,0\n",
                    call = "UNITS/INCH;\nSCAN/PROFILE; S, XY_PLANE\nW=A.X\n";
  missed_touch = 2;
  ASSERT_EQ(scan({"25.4,0,0", "30.4,0,0", "35.4,0,0"}, body, call), kErrServo);
  ASSERT_EQ(recover(kRestartProfile), 0);
  EXPECT_NEAR(value("V"), 1, 1e-9);
  EXPECT_NEAR(value("W"), 1, 1e-9);

  ASSERT_EQ(scan({"25.4,0,0", "30.4,0,0", "35.4,0,0"}, body, call), kErrServo);
  ASSERT_EQ(DoSync(gm->co, kAbortProfile), 0);
  EXPECT_NEAR(value("A.X"), 1, 1e-9);
}

// Also when that line touched its stored points, or ended before the controller had begun it.
TEST_F(ScanRuns, SpeedChangesAreThoseOfOneLine) {
  std::vector<int> changes;
  fakes().fpxvaltalk = [&](int code) {
    if (code == CCSTARTSCANLPLINE) changes.push_back(LPScanLineData.speed_changes);
    return serve(code);
  };
  const std::string speed = "SCAN/SPEED; 1, 5, B, 2, 3\n",
                    line = "L = SCAN/LINE2; 2, 10, 4, 1.5, A, ";
  std::string body;
  for (int i = 0; i <= kSpeedChanges; ++i) body += speed + line + "B, C, NO\nDONE/;\n";
  ASSERT_EQ(scan(kStraight, body + line + "B, C, YES\nDONE/;\n"), 0);
  EXPECT_THAT(changes, ElementsAre(0));
}

TEST(NextPoint, TheStepFollowsTheCurvature) {
  const struct {
    double radius, greatest, least, step_deg;
    bool fell_back;
  } cases[] = {{5, 2, 0.5, 10, false},
               {20, 2, 0.5, 0.1 * RADI, false},
               {1, 2, 1, 40, false},
               {5, 2, 0.5, 10, true}};
  for (const auto& c : cases) {
    const auto at = [&](double deg) { return Vec3(std::cos(deg / RADI), std::sin(deg / RADI), 0); };
    CTAPPRX line;
    line.num = 4;
    line.max_increment = c.greatest;
    line.min_increment = c.least;
    for (int i = 0; i < 3; ++i) line.pts[i] = c.radius * at(10 * i), line.lastvec[i] = -at(10 * i);
    if (c.fell_back) std::swap(line.pts[1], line.pts[2]);
    ASSERT_EQ(getapprox(line), 0);
    EXPECT_LT(length(line.guess - c.radius * at(20 + c.step_deg)), 1e-5) << c.radius;
    EXPECT_LT(length(line.approach + at(20 + c.step_deg)), 1e-5) << c.radius;
  }
}

}  // namespace
}  // namespace qt7::test
