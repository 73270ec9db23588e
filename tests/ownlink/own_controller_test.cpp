// What the own-protocol controller is told for the requests of the measuring program.
#include "qt7/ownlink/own_controller.h"

#include <gmock/gmock.h>

#include <cmath>

#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/ownlink/arc_centre.h"
#include "qt7/ownlink/own_startup.h"
#include "qt7/ownlink/own_state.h"
#include "tests/link/controller_fixture.h"
#include "tests/support/fakes.h"
#include "tests/support/vocabulary.h"

namespace qt7::own {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Own : public test::ControllerTest {
 protected:
  // 1000 counts per mm, and 500 mm of travel each way.
  Own() {
    test::copy_vocabulary(tree);
    EXPECT_EQ(InitServoErrorDb(), 0);
    machine.inner = &own_controller();
    state = {};
    for (int i = 0; i < 3; ++i)
      state.kerrowservo[kUpperLimits + i] = 500'000, state.kerrowservo[kLowerLimits + i] = -500'000;
    state.kerrowservo[kAcceleration] = 1000;
    state.kerrowservo[kSpeed] = 2000;
    state.kerrowservo[kServoType] = 1;
    link_state.started = true;
    link_state.servo_kind = kOwnServo;
    vtalk.probetype = 1;
    on_line = [this](const RingSlot& slot) {
      if (slot.tag == kCheckCollision) answer(seated ? kAnswerSeated : kAnswerUnseated);
      return false;
    };
    EXPECT_EQ(fpxvaltalk(CCINIT), 0);
    start = nodes();
    cv()->tip.data.wrist[0] = cv()->tip.data.wrist[1] = vtalk.AB[0] = vtalk.AB[1] = 0;
  }

  // Since the last call, without their numbers, which must name their slots.
  test::Lines nodes(bool moves_only = false) {
    poll();
    test::Lines texts;
    for (const RingSlot& slot : std::exchange(lines, {})) {
      std::size_t digits;
      EXPECT_EQ(std::stoi(slot.text.str().substr(1), &digits, 16) % 256, slot.tag);
      if (!moves_only || slot.text.view()[digits + 1] == 'G')
        texts.push_back(slot.text.str().substr(digits + 1));
    }
    return texts;
  }
  test::Lines moves() { return nodes(true); }
  int request(ControllerCode code, const Vec3& target) {
    target.copy_to(vtalk.xyz);
    return fpxvaltalk(code);
  }
  int turn(ControllerCode code, double angle) {
    vtalk.W = angle;
    return request(code, {0, 0, 0});
  }
  // The link process obeys at once.
  void purge() {
    PutJumpError(1);
    ASSERT_EQ(fpxvaltalk(CCDOPURGE), 0);
  }

  bool seated = true;
  test::Lines start;
};

TEST_F(Own, TheStartClearsErrorsAndDefinesTheProfiles) {
  EXPECT_THAT(
      start,
      ElementsAre("S20L", "M80", "S20L", "m42", "M80", "m95", "S2DUFF02", "m85", "S2EU", "S20L",
                  "m42", "M80", "m95", "S2DUFF02", "M80", "m98", "M80", "M80", "S3AGQ3E8V7D0R5P20",
                  "S3BGQ3E8V64R22P5", "S3CG20Q3E8V7D0R20P20", "S3DG6Q3E8V7D0R5P20",
                  "S3EGQ46500V57E40R5P20", "S3FG20Q3E8V7D0R20P20", "S4AG7Q3E8V7D0R5P20", "M58",
                  "M62", "M80", "S50UC8", "S20L64", "S24", "m95"));
  EXPECT_EQ(fpxvaltalk(CCSTARTSCANLPLINE), kErrBadRequest);
  EXPECT_EQ(own_controller().DoServoReinit(true), kErrNotOffered);
}

TEST_F(Own, MovesIgnoreAProbeThatIsSwitchedOffButTouchesDont) {
  std::ranges::fill(vtalk.probe_state, 16);
  ASSERT_EQ(fpxvaltalk(CCMOVEDEFAULT), 0);
  EXPECT_THAT(nodes(), ElementsAre("S3AGQ3E8V7D0R10P20", "S3BGQ3E8V64R22P5", "S3CG20Q3E8V7D0R10P20",
                                   "S3DG6Q3E8V7D0R10P20", "S3EGQ46500V57E40R10P20",
                                   "S3FG20Q3E8V7D0R10P20", "S4AG7Q3E8V7D0R10P20"));
}

TEST_F(Own, TheParameterFileIsNeededOnlyWithAController) {
  const auto start_anew = [](int32_t option_word) {
    XdvName = option_word;
    link_state.started = false;
    return fpxvaltalk(CCINIT);
  };
  EXPECT_EQ(start_anew(kNoController), 0);
  EXPECT_EQ(GETservovalue(kSpeed), 0);
  EXPECT_EQ(start_anew(0), kErrServoFatal);
  EXPECT_THAT(GetError(kErrServoFatal), HasSubstr("syspar.bin"));
  EXPECT_FALSE(link_state.started) << "the next start begins anew";

  std::vector<int32_t> words(700, 5);
  words[kCountsPerMm] = 0, words[kCountsPerTurn] = 360;
  tree.write(std::string(kParameterFile),
             {reinterpret_cast<char*>(words.data()), 4 * words.size()});
  ASSERT_EQ(start_anew(kNoController), 0);
  EXPECT_THAT(cv()->axis_scale, ElementsAre(1000, 1000, 1000, 10000));
  EXPECT_EQ(GetMachineInfo('x'), 3) << "type 5 is the counter board's";
  EXPECT_EQ(GETservovalue(599) + GETservovalue(600), 5);

  PortEntry ports[kPortEntries];
  ports[0].name = "SERVO", ports[0].driver = "MORLIX";
  tree.write("/u/qt7/sys_data/files/uart.bin", {reinterpret_cast<char*>(ports), sizeof ports});
  EXPECT_EQ(start_anew(0), kErrServoFatal);
  EXPECT_THAT(GetError(kErrServoFatal), HasSubstr("port table"));
  ASSERT_EQ(start_anew(kNoController), 0);
  EXPECT_EQ(CanDoDCC('X'), kErrNoDcc);
  EXPECT_EQ(own_controller().DoTormexCmd("POINTS 3") + own_controller().DoServoReinit(true), 0);
}

TEST_F(Own, AMoveNamesTheAxesThatChangeAndAfterAPurgeAll) {
  for (int i = 0; i < 2; ++i) ASSERT_EQ(request(CCMACHMOVE, {12.345, -1, 0.0005}), 0);
  EXPECT_THAT(nodes(), ElementsAre("S23", "M58", "M80", "GAX3039YFFFFFC18Z"));
  ASSERT_EQ(request(CCMACHMOVE, {12.345, -1, 1}), 0);
  EXPECT_THAT(nodes(), ElementsAre("GAZ3E8"));
  purge();
  position.xyz[0] = 1;
  ASSERT_EQ(request(CCRELMOVE, {0, 0, 1}), 0);
  const test::Lines after = nodes();
  EXPECT_THAT(after, testing::IsSupersetOf({"S23", "S3AGQ3E8V7D0R5P20", "M58"})) << "profiles too";
  EXPECT_EQ(after.back(), "GAX3E8YZ3E8");
}

TEST_F(Own, ARefusedMoveIsNotBooked) {
  ASSERT_EQ(request(CCMACHMOVE, {1, 2, 3}), 0);
  moves();
  EXPECT_EQ(request(CCMACHMOVE, {50, 500.5, 3}), kErrBeyondY);
  EXPECT_EQ(request(CCMACHMOVE, {-600, 600, 600}), kErrBeyondZ);
  EXPECT_EQ(request(CCMACHMOVE, {50, NAN, 3}), kErrBadRequest);
  cv()->axis_scale[2] = 1e9;
  EXPECT_EQ(request(CCMACHMOVE, {50, 2, 3}), kErrBadRequest);
  cv()->axis_scale[2] = 1000;
  ASSERT_EQ(request(CCRELMOVE, {0, 0, 10}), 0);
  EXPECT_THAT(moves(), ElementsAre("GAZ32C8"));
}

TEST_F(Own, APurgeDuringTheWaitForRoomDropsTheMove) {
  ASSERT_EQ(fpxvaltalk(CCVALAUTO), 0);
  while (PutNext({}) == 0) continue;
  fakes().CheckForAction = [this](const char* who) {
    if (who == std::string("addnode")) ResetAll(), purge();
    return 0;
  };
  EXPECT_EQ(request(CCMACHMOVE, {1, 2, 3}), kErrAborted);
  EXPECT_EQ(NumberToBeRead(), 0);
}

TEST_F(Own, ATouchHasApproachSearchAndRetract) {
  position.xyz[2] = 50;
  vtalk.prehit = vtalk.retract = 2;
  vtalk.ijk[2] = -1;
  ASSERT_EQ(request(CCMEASMOVE, {0, 0, 0}), 0);
  EXPECT_THAT(moves(), ElementsAre("GAXYZ7D0", "GBZFFFFE890", "GCZ7D0"));
  // Near enough to go without an approach; so it stops short of its X, which the retract names.
  cv()->tip.data.prbdia = 2;
  ASSERT_EQ(request(CCMEASMOVE, {1, 0, 0}), 0);
  EXPECT_THAT(moves(), ElementsAre("GBX3E8ZFFFFE890", "GCX3E8Z7D0"));
  vtalk.noretract = 1;
  ASSERT_EQ(request(CCMEASMOVE, {1, 0, 0}), 0);
  position.xyz[0] = 1, position.xyz[2] = 0.25;  // where it met the part
  ASSERT_EQ(request(CCRELMOVE, {0, 0, 1}), 0);
  ASSERT_EQ(request(CCMACHMOVE, {1, 0, 2}), 0);
  EXPECT_THAT(moves(), ElementsAre("GBZFFFFE890", "GCZ4E2", "GAZ7D0"));
  // The probe was sent from farther off than it is to go back, and the part may begin there.
  vtalk.noretract = 0, vtalk.prehit = 10;
  ASSERT_EQ(request(CCMEASMOVE, {1, 0, 0}), 0);
  ASSERT_EQ(request(CCMACHMOVE, {1, 0, 7}), 0);
  ASSERT_EQ(request(CCMEASMOVE, {1, 0, 0}), 0);
  EXPECT_THAT(moves(), ElementsAre("GBZFFFF8AD0", "GCZ7D0", "GAZ1B58", "GBZFFFF8AD0", "GCZ1B58"));
  vtalk.prehit = 2, vtalk.retract = 600;
  EXPECT_EQ(request(CCMEASMOVE, {1, 0, 0}), kErrBeyondZ);
  EXPECT_THAT(moves(), IsEmpty()) << "it would stay on the part";
}

TEST_F(Own, ArcsGetATrueCentreOrAreRefused) {
  ASSERT_EQ(request(CCMACHMOVE, {10, 0, 0}), 0);
  moves();
  for (const Vec3& end : {Vec3(10, 0, 0), Vec3(-10, 0, 0), Vec3(0, NAN, 0)}) {
    CircLongDriver = 1;
    EXPECT_NE(request(CCCIRCMOVE, end), 0);
    EXPECT_EQ(CircLongDriver, 0);
  }
  ASSERT_EQ(request(CCCIRCMOVE, {0, 10, 0}), 0);
  CircLongDriver = 1;
  ASSERT_EQ(request(CCCIRCMOVE, {10, 0, 0}), 0);
  EXPECT_THAT(moves(), ElementsAre("GDXY2710IJK", "G1AX2710YIJK"));

  const Vec3 from = {20, 0, 5}, to = {0, 20.5, 5};
  Vec3 centre = {0, 0, 5};
  ASSERT_EQ(adjust_center(from, to, cv()->axis_scale, centre), 0);
  EXPECT_NEAR(length(from - centre), length(to - centre), 1e-9);
  EXPECT_LT(length(centre - Vec3(0, 0, 5)), 0.5);
}

TEST_F(Own, TheTableCountsWithinOneTurn) {
  machine.table = true;
  cv()->axis_scale[3] = 1;
  position.table_angle = 350;
  ASSERT_EQ(turn(CCALLMOVE, 10), 0);
  ASSERT_EQ(turn(CCTABLEWRITE, 20), 0);
  vtalk.tabmode = 3;
  ASSERT_EQ(turn(CCTABLEWRITE, -80), 0);
  EXPECT_THAT(moves(), ElementsAre("GXYZW172Q46500V57E40R5P20", "GEW14", "GEWFFFFFFC4"));
  ASSERT_EQ(turn(CCALLMOVE, -50), 0);
  EXPECT_EQ(cv()->table_angle, 250);
  ASSERT_EQ(turn(CCALLMOVE, 50), 0);
  moves();

  vtalk.tabmode = 2;
  SETservovalue(kDeadZoneStart, 170), SETservovalue(kDeadZoneEnd, 190);
  EXPECT_EQ(turn(CCTABLEWRITE, 160), kErrDeadZone);
  EXPECT_EQ(turn(CCTABLEWRITE, NAN), kErrBadRequest);
  vtalk.W = 250;
  EXPECT_EQ(request(CCALLMOVE, {0, 0, 900}), kErrBeyondZ);
  EXPECT_EQ(cv()->table_angle, 300);
  ASSERT_EQ(request(CCRELMOVE, {1, 0, 0}), 0);
  EXPECT_THAT(moves(), ElementsAre("GAX3E8"));
}

TEST_F(Own, TheProbeIsOffWhileTheWristTurnsAndOnBeforeTheNextMove) {
  machine.wrist = true;
  ASSERT_EQ(fpxvaltalk(CCVALAUTO), 0);
  nodes();
  cv()->tip.data.wrist[0] = 44, cv()->tip.data.wrist[1] = -90;
  ASSERT_EQ(fpxvaltalk(CCMOVEWRIST), 0);
  EXPECT_THAT(nodes(), ElementsAre("M80", "M60", "M80", "Gu1C2vFFFFFC7CQ64V64R5P20", "M80", "M62",
                                   "M80", "M80"));

  // An abort during the turn ends every wait, and its purge drops every line.
  bool aborted = false;
  fakes().CheckForAction = [&](const char*) {
    if (!aborted) poll();
    aborted |=
        std::ranges::any_of(lines, [](const RingSlot& slot) { return slot.tag == kTurnWrist; });
    return aborted ? kErrAborted : 0;
  };
  cv()->tip.data.wrist[0] = 90;
  EXPECT_EQ(fpxvaltalk(CCMOVEWRIST), kErrAborted);
  fakes().CheckForAction = [this](const char*) { return poll(); };
  ResetAll(), lines.clear(), purge();
  EXPECT_THAT(nodes(), ElementsAre("M62")) << "the purge may have dropped that line";
  ResetAll(), purge(), ResetAll(), lines.clear();
  machine.wrist = false;
  ASSERT_EQ(request(CCMACHMOVE, {1, 0, 0}), 0);
  const test::Lines after = nodes();
  EXPECT_THAT(after, testing::Contains("M62"));
  EXPECT_EQ(after.back(), "GAX3E8YZ");
}

TEST_F(Own, ADeflectedTouchProbeIsACollision) {
  seated = false;
  EXPECT_EQ(request(CCMACHMOVE, {1, 0, 0}), kErrServo);
  EXPECT_EQ(current_servo_error(), 265);
  EXPECT_THAT(moves(), IsEmpty());
  vtalk.probetype = 0;
  ASSERT_EQ(fpxvaltalk(CCCHANGEPROBE), 0);
  EXPECT_EQ(request(CCMACHMOVE, {1, 0, 0}), 0);
}

TEST_F(Own, TheProcessCodeDecidesHoweverTheErrorIsMet) {
  for (const auto& [number, result] :
       {std::pair{21, kErrServo}, {75, kErrServo}, {300, kErrServo}, {23, kErrServoFatal}})
    for (const bool while_waiting : {false, true}) {
      const auto give_up = [&, error = number](const RingSlot&) {
        PutJumpError(error);
        answer(kAnswerServoError, ServoErrorRecord{42, {}});
        return true;
      };
      on_line = give_up;
      if (!while_waiting) give_up({});
      link_state.readmach[0] = 7;
      EXPECT_EQ(fpxvaltalk(CCREADCOUNTER), result) << number;
      EXPECT_EQ(std::exchange(vtalk.line, 0), 42);
      EXPECT_EQ(link_state.readmach[0], 7);
      EXPECT_EQ(cv()->jump_error, 0);
    }
}

TEST_F(Own, MissingHitsAwaitTheEndOfMotion) {
  cv()->motion_check = 0;
  EXPECT_EQ(CheckPoints(1, 0), kErrMissingHits);
}

TEST_F(Own, ButtonsOutputsAndTheEmergencyStop) {
  ASSERT_EQ(fpxvaltalk(CCDCC_ENABLE), 0);
  EXPECT_THAT(nodes(), ElementsAre("S20L64", "S54UFF", "M80", "M54", "M5A"));
  ASSERT_EQ(fpxvaltalk(CCDCC_DISABLE), 0);
  EXPECT_THAT(nodes(), ElementsAre("M55", "M80", "S54U", "M5A"));
  vtalk.outbytes[0] = 5, vtalk.outbytes[1] = 0x0A;
  for (const ControllerCode code : {CCOUTWRITE, CCGO_ESTOP}) ASSERT_EQ(fpxvaltalk(code), 0);
  EXPECT_THAT(nodes(), ElementsAre("M72o0A05", "m99", "M80"));
}

}  // namespace
}  // namespace qt7::own
