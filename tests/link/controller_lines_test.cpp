// The command lines that requests become, and what the answers do.
#include <cmath>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/link/controller/command_line.h"
#include "qt7/link/controller/motion.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/store/measuring_context.h"
#include "tests/link/controller_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

using test::ControllerTest;
using test::Lines;

class Controller : public ControllerTest {
 protected:
  void touch(double x, double y, double z, double i, double j, double k) {
    const double target[] = {x, y, z}, direction[] = {i, j, k};
    std::copy_n(target, 3, vtalk.xyz);
    std::copy_n(direction, 3, vtalk.ijk);
  }
  // A link process that obeys one order to purge.
  std::thread purging_link() {
    return std::thread([this] {
      CtlMsg order = attachment().controller;
      GetMsg(order, kLinkProcess, 0);
      EXPECT_EQ(order.code, kPurgeLink);
      answer(kAnswerPurged);
    });
  }
};

TEST_F(Controller, TouchCarriesTargetDirectionAndProbe) {
  touch(10, 20, 5, 0.48, 0.6, -0.64);
  vtalk.prbdia = 2;
  vtalk.line = 17;
  cv()->tip.data.rbyteoffset = 596;
  WhichDiam = 1;  // the shaft touches
  ASSERT_EQ(fpxvaltalk(CCMEASMOVE), 0);
  poll();
  const auto probe = std::ranges::find(lines, kProbe, &RingSlot::tag);
  ASSERT_NE(probe, lines.end());
  EXPECT_EQ(probe->text, "PROBE 10.4800,20.6000,4.3600,0.0,-0.4800,-0.6000,0.6400\r\n");
  EXPECT_EQ(probe->target[0], 104800);
  EXPECT_EQ(probe->line, 17);
  EXPECT_EQ(probe->tip_address, 596);
  EXPECT_EQ(probe->ijk[1], 0.6);
  EXPECT_EQ(probe->diameter_selector, 1) << "queries before the touch must not use it up";
  EXPECT_EQ(WhichDiam, 0);
}

TEST_F(Controller, LinesOfRequests) {
  machine.table = false;
  touch(1, 2, 3, 0, 0, -1);
  vtalk.motion[0] = {1500000, 200000, {}};
  vtalk.motion[1].speed = 30000;
  vtalk.outbytes[1] = 0x0a;
  vtalk.probetype = 1;
  ServoEcho = "c";
  const std::string prbpin = "PRBPIN 0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0000";
  const struct {
    ControllerCode code;
    Lines expected;
  } cases[] = {
      {CCMACHMOVE, {"MOVABS 1.0000,2.0000,3.0000"}},
      {CCMEASMOVECIRC,
       {"MOVCTR 0.0000,0.0000,0.0000", "PROBECA 1.0000,2.0000,3.0000,0.0,-0.0000,-0.0000,1.0000"}},
      {CCMEASMOVECIRC, {"PROBECA 1.0000,2.0000,3.0000,0.0,-0.0000,-0.0000,1.0000"}},
      {CCFREEMOVE, {"MOVABS 1.0000,2.0000,3.0000"}},
      {CCMEASMOVECIRC,
       {"MOVCTR 0.0000,0.0000,0.0000", "PROBECA 1.0000,2.0000,3.0000,0.0,-0.0000,-0.0000,1.0000"}},
      {CCMOVEDEFAULT,
       {"MOVPAR 200.0000,200.0000,200.0000", "ACCEL 1500.0000,1500.0000,1500.0000",
        "PRBLPA 25.0000,,2.5400", "PRBGPA 7.6200", prbpin}},
      {CCALLMOVE, {"MOVABS 1.0000,2.0000,3.0000"}},
      {CCOUTWRITE, {"??outwriteo0A00"}},
      {CCSERVOECHO, {"\x03"}},
      {CCGO_ESTOP, {"DISABLE RELAYS"}},
      {CCENABLEFLY, {"ENABLE FLY"}},
      {CCDISABLEFLY, {"DISABLE FLY"}},
      {CCCHANGEPROBE, {"PRBTYP TP2", "ENABLE DVMOUT"}},
      {CCTABLEWRITE, {}},
  };
  for (const auto& row : cases) {
    EXPECT_EQ(fpxvaltalk(row.code), 0) << DbgVTALK(row.code);
    EXPECT_EQ(sent(), row.expected) << DbgVTALK(row.code);
  }
  EXPECT_EQ(cv()->probing_speed, 30);
}

TEST_F(Controller, TooLongLinesAreRefusedWhole) {
  ServoEcho = std::string(97, '%');
  EXPECT_EQ(fpxvaltalk(CCSERVOECHO), 0);
  EXPECT_EQ(sent(), Lines{std::string(97, '%')});
  ServoEcho = std::string(98, 'x');
  EXPECT_EQ(fpxvaltalk(CCSERVOECHO), kErrTooLong);
  EXPECT_EQ(sent(), Lines{});
}

TEST_F(Controller, StartSendsTheMachinesOwnLimits) {
  tree.write(std::string(kParameterFile),
             "! Maximum position velocity\nVMAX 300 250 200 90 0 0\n"
             "! Maximum contact  velocity\nMAXVECV 40\n"
             "! Maximum acceleration\nMAX_ACCL 1500 1200 1000 500 0 0\n");
  link_state.started = true;
  read_sysparam();
  ASSERT_EQ(fpxvaltalk(CCINIT), 0);
  const Lines lines = sent();
  const Lines expected = {"ENABLE RELAYS", "MOVPAR 200.0000,200.0000,200.0000",
                          "ACCEL 1000.0000,1000.0000,1000.0000", "PRBLPA 2.0000,,2.5400",
                          "PRBGPA 7.6200"};
  ASSERT_GE(lines.size(), expected.size());
  EXPECT_EQ(Lines(lines.begin(), lines.begin() + 5), expected);
  EXPECT_EQ(GETservovalue(-1), 200);
  EXPECT_EQ(GETservovalue(7), 40);
}

TEST_F(Controller, SilentControllerFailsTheStart) {
  link_state.started = true;
  fakes().CheckForAction = [](const char*) { return 0; };
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(fpxvaltalk(CCINIT), kErrTimeOut);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
}

TEST_F(Controller, PositionIsAskedForUnlessTheProbeStandsWhereItWasSent) {
  position.xyz[1] = 42;
  position.wrist[0] = 90;
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_EQ(vtalk.xyz[1], 42);
  EXPECT_EQ(vtalk.AB[0], 90);
  answer(kAnswerPosition, position);  // came after its question was given up
  position.xyz[0] = 5;                // moved by hand
  ASSERT_EQ(fpxvaltalk(CCVALAUTO), 0);
  EXPECT_EQ(link_state.writemach[0], 5);
  position.xyz[0] = 6;
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_EQ(vtalk.xyz[0], 5) << "under computer control the commanded position counts";
  vtalk.noretract = 1;
  ASSERT_EQ(fpxvaltalk(CCMEASMOVE), 0);
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_EQ(vtalk.xyz[0], 6) << "the touch ended where it met the part";
  vtalk.noretract = 0;
  sent();
  ASSERT_EQ(fpxvaltalk(CCMEASMOVE), 0);
  ASSERT_EQ(fpxvaltalk(CCMEASMOVE), 0);
  EXPECT_EQ(sent().size(), 2) << "a touch doesn't wait for the one before it";
  position.xyz[0] = 7;
  std::fill_n(vtalk.xyz, 3, 0.0);
  vtalk.xyz[2] = 10;
  ASSERT_EQ(fpxvaltalk(CCRELMOVE), 0);
  EXPECT_EQ(vtalk.xyz[0], 7) << "the controller's own retract ended there";
}

TEST_F(Controller, ServoErrorsNameTheirLine) {
  ServoErrorRecord error;
  error.line = 12;
  error.text = "missed touch";
  on_line = [&](const RingSlot& slot) {
    if (slot.tag == kAwaitEndOfMove) answer(kAnswerServoError, error);
    return slot.tag == kAwaitEndOfMove;
  };
  vtalk.line = 20;
  EXPECT_EQ(fpxvaltalk(CCVALWAIT), kErrServo);
  EXPECT_EQ(vtalk.line, 12);
  EXPECT_EQ(error_details().servo_error, "missed touch");

  // Reported through the segment: what is queued is dropped, and the machine is in manual mode.
  PutValMode(kAutoMode);
  ASSERT_EQ(send_line(kSetting, "PRBRPT 0.0,0.0,0.0"), 0);
  PutJumpError(77);
  error.line = 13;
  answer(kAnswerServoError, error);
  EXPECT_EQ(fpxvaltalk(CCMEASMOVE), kErrServo);
  EXPECT_EQ(vtalk.line, 13);
  EXPECT_EQ(cv()->value_mode, kManualMode);
  EXPECT_EQ(CheckCtllinkError(), 0);
  PutJumpError(-84);
  EXPECT_EQ(CheckCtllinkError(), -84);
}

TEST_F(Controller, ServoErrorIsReportedOnce) {
  ServoErrorRecord error;
  error.text = "missed touch";
  on_line = [&](const RingSlot& slot) {
    if (slot.tag != kAwaitEndOfMove) return false;
    PutJumpError(77);
    answer(kAnswerServoError, error);
    return true;
  };
  PutValMode(kAutoMode);
  EXPECT_EQ(fpxvaltalk(CCVALWAIT), kErrServo);
  EXPECT_EQ(current_servo_error(), 77);
  EXPECT_EQ(cv()->value_mode, kManualMode);
  EXPECT_EQ(CheckCtllinkError(), 0);
  EXPECT_EQ(error_details().servo_error, "missed touch");
}

TEST_F(Controller, HitsThatNeverComeEndTheWait) {
  cv()->motion_check = 1;
  EXPECT_EQ(CheckPoints(2, 0), kErrMissingHits);
  cv()->motion_check = 0;
  EXPECT_EQ(CheckPoints(2, 1), kErrTimeOut);
  on_line = [&](const RingSlot& slot) {
    return slot.tag == kAwaitEndOfMove && PutPoint({}) == 0 && PutPoint({}) == 0 && false;
  };
  cv()->motion_check = 1;
  EXPECT_EQ(CheckPoints(2, 0), 0) << "hits that came during the move";
}

TEST_F(Controller, FullRingWaitsForTheLink) {
  int polls = 0;
  fakes().CheckForAction = [&](const char*) {
    RingSlot slot;
    return ++polls == 1 ? GetNext(slot) < 0 : 0;
  };
  for (int i = 0; i < CUTOFF + 1; ++i) ASSERT_EQ(send_line(kSetting, "X"), 0);
  EXPECT_EQ(polls, 1);
  fakes().CheckForAction = [](const char*) { return kErrAborted; };
  EXPECT_EQ(send_line(kSetting, "X"), kErrAborted);
  RingSlot slot;
  ASSERT_GE(GetNext(slot), 0);
  cv()->link_busy = 1;
  EXPECT_EQ(send_line(kSetting, "X"), kErrAborted);
}

struct TableMove {
  int mode;
  double from, w;
  const char* sent;  // null: refused
  double after;
};

TEST_F(Controller, TableTurnsTheChosenWay) {
  machine.table = true;
  PutValMode(kAutoMode);
  const TableMove moves[] = {
      {0, 350, 10, "370.0000", 10}, {0, 10, 350, "-10.0000", 350}, {1, 20, 10, "370.0000", 10},
      {2, 10, 20, "-340.0000", 20}, {3, 20, -30, "-10.0000", 350}, {3, 20, 30, "50.0000", 50},
      {0, 0, 720.5, "0.5000", 0.5},
  };
  const auto turn = [&](const TableMove& m) {
    link_state.commanded_table = cv()->table_angle = m.from;
    vtalk.tabmode = m.mode;
    vtalk.W = m.w;
    const int error = fpxvaltalk(CCTABLEWRITE);
    EXPECT_EQ(error, m.sent ? 0 : kErrDeadZone) << m.from << " to " << m.w;
    EXPECT_NEAR(cv()->table_angle, m.after, 1e-9);
    const Lines expected =
        m.sent ? Lines{"MOVABS 0.0000,0.0000,0.0000," + std::string(m.sent)} : Lines{};
    EXPECT_EQ(sent(), expected) << m.from << " to " << m.w;
  };
  for (const TableMove& m : moves) turn(m);
  SETservovalue(23, 170);
  SETservovalue(17, 190);
  const TableMove around_zone[] = {
      {1, 160, 200, nullptr, 160}, {2, 160, 200, "-160.0000", 200}, {0, 160, 200, "-160.0000", 200},
      {2, 200, 160, nullptr, 200}, {1, 180, 10, nullptr, 180},
  };
  for (const TableMove& m : around_zone) turn(m);
}

TEST_F(Controller, WristAnglesAreRoundedToTheHeadsSteps) {
  const struct {
    double a, b;
    int error;
    double rounded_a, rounded_b;
  } cases[] = {{52.4, -93.8, 0, 52.5, -97.5},       {48, 0, 0, 45, 0},
               {105.00004, 180.00004, 0, 105, 180}, {105.0001, 0, kErrWristA, 105.0001, 0},
               {-0.1, 0, kErrWristA, -0.1, 0},      {0, -180.0001, kErrWristB, 0, -180.0001}};
  for (const auto& row : cases) {
    double* wrist = cv()->tip.data.wrist;
    wrist[0] = row.a;
    wrist[1] = row.b;
    EXPECT_EQ(fix_wrist(), row.error) << row.a << ' ' << row.b;
    EXPECT_EQ(wrist[0], row.rounded_a);
    EXPECT_EQ(wrist[1], row.rounded_b);
  }
}

TEST_F(Controller, ProbeIsOffWhileTheHeadTurns) {
  machine.wrist = true;
  vtalk.probetype = 1;
  cv()->tip.data.wrist[0] = 90;
  cv()->tip.data.wrist[1] = -45;
  ASSERT_EQ(fpxvaltalk(CCMOVEWRIST), 0);
  EXPECT_EQ(sent(), (Lines{"PRBTYP NUL", "PRBHTY PH9,90.00,-45.00", "PRBTYP TP2"}));
  EXPECT_EQ(vtalk.AB[1], -45);
  ASSERT_EQ(fpxvaltalk(CCMOVEWRIST), 0);
  EXPECT_EQ(sent(), Lines{}) << "it is there already";

  cv()->tip.data.wrist[0] = 0;
  on_line = [&](const RingSlot& slot) {
    if (slot.tag == kTurnWrist) PutJumpError(1);
    return false;
  };
  EXPECT_EQ(fpxvaltalk(CCALLMOVE), 0);  // turns in one go with the axes
  EXPECT_EQ(sent(),
            (Lines{"PRBTYP NUL", "ENABLE MOVALL", "MOVABS 0.0000,0.0000,0.0000,0.0,0.00,-45.00",
                   "DISABLE MOVALL", "PRBTYP TP2"}));
  cv()->tip.data.wrist[0] = 15;
  EXPECT_EQ(fpxvaltalk(CCMOVEWRIST), kErrServo);
  EXPECT_EQ(vtalk.probetype, 1) << "a failure must not leave the probe off";
  EXPECT_EQ(vtalk.AB[0], -1);
}

TEST_F(Controller, AQualificationTakesTheHeadAsItStands) {
  machine.wrist = machine.moves_by_itself = true;
  position.wrist[0] = 15;
  position.wrist[1] = 30;
  std::fill_n(cv()->tip.data.wrist, 2, kUnknownWrist);  // as after a fresh start
  ASSERT_EQ(fpxvaltalk(CCSAVESTARTWRIST), 0);
  EXPECT_EQ(cv()->tip.data.wrist[0], 15);
  EXPECT_EQ(cv()->tip.data.wrist[1], 30);
  ASSERT_EQ(fpxvaltalk(CCMACHMOVE), 0);
  for (const std::string& line : sent()) EXPECT_FALSE(line.starts_with("PRBHTY")) << line;
}

TEST_F(Controller, AFailedCombinedMoveLeavesNoMoveOfAllAxesBehindWhateverComesNext) {
  machine.wrist = true;
  vtalk.probetype = 1;
  cv()->tip.data.wrist[0] = 90;
  on_line = [&](const RingSlot& slot) {
    if (slot.tag != kMoveAll) return false;
    ResetAll();  // with the line that ends it
    return PutJumpError(1) == 0;
  };
  ASSERT_EQ(fpxvaltalk(CCALLMOVE), kErrServo);
  ASSERT_EQ(fpxvaltalk(CCCHANGEPROBE), 0);
  sent();
  ASSERT_EQ(fpxvaltalk(CCVALAUTO), 0);
  EXPECT_EQ(std::ranges::count(sent(), "DISABLE MOVALL"), 1);
}

TEST_F(Controller, AfterAPurgeAMoveStartsWhereTheProbeStandsWithTheSettingsInForce) {
  position = {.xyz = {100, 100, 200}};
  touch(400, 400, 20, 0, 0, -1);
  ASSERT_EQ(fpxvaltalk(CCMACHMOVE), 0);
  std::thread link = purging_link();
  EXPECT_EQ(fpxvaltalk(CCDOPURGE), 0);
  link.join();
  sent();
  touch(0, 0, 10, 0, 0, -1);
  ASSERT_EQ(fpxvaltalk(CCRELMOVE), 0);
  const Lines lines = sent();
  EXPECT_EQ(lines.back(), "MOVABS 100.0000,100.0000,210.0000");
  EXPECT_EQ(std::ranges::count(lines, "PRBGPA 7.6200"), 1) << "it may have been dropped";
}

TEST_F(Controller, WhatWaitsDuringAPurgeIsGivenUp) {
  ASSERT_EQ(fpxvaltalk(CCVALAUTO), 0);
  for (const std::string waits : {"vareladdnode", "v1"}) {
    if (waits == "vareladdnode") cv()->link_busy = 1;
    fakes().CheckForAction = [&](const char* who) {
      if (who != waits) return 0;
      std::thread link = purging_link();
      EXPECT_EQ(fpxvaltalk(CCDOPURGE), 0);
      link.join();
      ResetAll();
      cv()->link_busy = 0;
      return 0;
    };
    EXPECT_EQ(movwait(), kErrAborted) << waits;
    EXPECT_EQ(NumberToBeRead(), 0) << waits;
  }
}

TEST_F(Controller, NeitherAPauseNorALongMoveIsATimeOut) {
  const auto last_long = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1050)); };
  int polls = 0;
  fakes().CheckForAction = [&](const char*) {
    if (++polls == 1) last_long();
    return polls > 2 ? poll() : 0;
  };
  EXPECT_EQ(movwaittimed(1), 0);
  on_line = [&](const RingSlot& slot) {
    if (slot.tag == kAwaitEndOfMove) last_long(), (void)PutPoint({});
    return false;
  };
  EXPECT_EQ(CheckPoints(1, 1), 0);
}

TEST_F(Controller, AScanThatFailsOrFindsNothingMovesTheProbeNoFurther) {
  cv()->tip.data.probetype = 2;  // it would rest on the part
  LPScanLineData = {};
  bool found = false;
  fakes().CheckForAction = [&](const char* who) {
    poll();
    if (who != std::string("CheckPoints")) return 0;
    return found ? PutPoint({}) : kScanEnded;
  };
  EXPECT_EQ(fpxvaltalk(CCSTARTSCANLPLINE), 0);
  EXPECT_EQ(sent().back(), "SCAN");

  found = true;
  fakes().AppendMeasuredPoint = [](const SetPoint&, int32_t, int) { return kErrWrite; };
  std::thread link = purging_link();
  EXPECT_EQ(fpxvaltalk(CCSTARTSCANLPLINE), kErrWrite);
  link.join();
  EXPECT_EQ(sent().back(), "SCAN");
}

TEST_F(Controller, ARefusedCombinedMoveLeavesTheTableAsItIs) {
  machine.table = true;
  PutValMode(kAutoMode);
  vtalk.W = 90;
  touch(1e9, 0, 0, 0, 0, -1);
  ASSERT_EQ(fpxvaltalk(CCALLMOVE), kErrBadRequest);
  touch(1, 2, 3, 0, 0, -1);
  ASSERT_EQ(fpxvaltalk(CCMACHMOVE), 0);
  EXPECT_EQ(sent(), Lines{"MOVABS 1.0000,2.0000,3.0000,0.0000"});
}

TEST_F(Controller, TheAxesOfATableMoveAreCorrectedToo) {
  machine.table = true;
  PutValMode(kAutoMode);
  fakes().dovolcomp = [](const double* point, double, const double*, int, double* corrected) {
    return (Vec3(point) + Vec3(0.5, 0, 0)).copy_to(corrected), 0;
  };
  vtalk.W = 90;
  ASSERT_EQ(fpxvaltalk(CCTABLEWRITE), 0);
  EXPECT_EQ(sent(), Lines{"MOVABS 0.5000,0.0000,0.0000,90.0000"});
}

TEST_F(Controller, DirectionsTurnWithTheTableAsPointsDo) {
  AlignRec& table = cv()->table_alignment;
  table = {};
  table.state = 1;
  for (int i = 0; i < 3; ++i) table.matrix[i][i] = 1;
  table.origin[2] = 50;  // which a direction doesn't notice
  cv()->table_angle = position.table_angle = 90;
  update_table_matrix();
  PutValMode(kAutoMode);
  vtalk.prbdia = 0;
  // Each line has a point at 10 along its direction, or against it.
  const auto expect_along = [](const RingSlot& slot, double factor) {
    double p[3], d[3];
    const char* numbers = slot.text.c_str() + slot.text.view().find_first_of("-0123456789");
    const bool has_angle = !slot.text.view().starts_with("SCADAT");
    ASSERT_EQ(sscanf(numbers, has_angle ? "%lf,%lf,%lf,%*f,%lf,%lf,%lf" : "%lf,%lf,%lf,%lf,%lf,%lf",
                     p, p + 1, p + 2, d, d + 1, d + 2),
              6);
    EXPECT_NEAR(std::abs(p[1]), 10, 1e-3) << slot.text.view();
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(p[i], factor * d[i], 1e-3) << slot.text.view();
  };
  touch(10, 0, 0, 1, 0, 0);
  ASSERT_EQ(fpxvaltalk(CCMEASMOVE), 0);
  poll();
  expect_along(lines.back(), -10);
  EXPECT_EQ(lines.back().ijk[0], 1) << "the hit keeps the direction on the table";

  LineScan& scan = LPScanLineData;
  scan.plane_point[0] = scan.start.point[0] = 10;
  scan.plane_normal[0] = scan.start.direction[0] = 1;
  lines.clear();
  on_line = [](const RingSlot& slot) { return slot.tag == kScan && PutJumpError(kErrAborted); };
  EXPECT_EQ(fpxvaltalk(CCSTARTSCANLPLINE), kErrAborted);
  expect_along(lines.at(1), 10);
  expect_along(lines.at(2), 10);
}

TEST_F(Controller, TheStartFailsWhenTheControllerKeepsItsOwnCorrection) {
  link_state.started = true;
  on_line = [](const RingSlot& slot) { return slot.tag == kVolcompOff && PutJumpError(265); };
  EXPECT_EQ(fpxvaltalk(CCINIT), kErrServo);
}

}  // namespace
}  // namespace qt7
