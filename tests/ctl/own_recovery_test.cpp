// The own-protocol link process against the simulated controller, to which things happen.
#include "ctl/line_reader.h"
#include "ctl/own_link.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/messages/command_tags.h"
#include "qt7/ipc/serial_ports.h"
#include "sim/machine/controllers/own.h"
#include "tests/ctl/link_test.h"
#include "tests/support/vocabulary.h"

namespace qt7::ctl {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

class OwnRecovery : public LinkTest<OwnLink> {
 protected:
  static constexpr int kMm = 10000;

  OwnRecovery() {
    test::copy_vocabulary(tree);
    EXPECT_EQ(InitServoErrorDb(), 0);
    EXPECT_EQ(machine.load("plane 0 0 0  0 0 1"), "");
    for (double& scale : cv()->axis_scale) scale = kMm;
    controller.before_command = [this](int, int touch) {
      if (touch == event_touch) play(std::exchange(event_, "xon")), event_touch = -1;
    };
    queue(6, "M80");
    settle();
  }

  void queue(int tag, const std::string& fields, int32_t line = 0, int x = 0, int z = 0) {
    RingSlot slot;
    slot.line = slot.command = line;
    slot.text = format_text("N%X", GetEndSlotIndex() * 256 + tag) + fields;
    slot.target[0] = x * kMm, slot.target[1] = 100 * kMm, slot.target[2] = z * kMm;
    slot.ijk[0] = slot.tip_address = line;
    ASSERT_EQ(PutNext(slot), 0);
  }
  // Straight down at X = line.
  void touch(int line) {
    queue(32, format_text("GX%XZ%X", line * kMm, 2 * kMm), line, line, 2);
    queue(33, format_text("GZ%X", -6 * kMm), line, line, -6);
    queue(37, format_text("GZ%X", 2 * kMm), line, line, 2);
  }
  void before_touch(int number, const std::string& event) { event_touch = number, event_ = event; }
  void play(const std::string& event) { EXPECT_EQ(controller.play(event, 0), ""); }
  // And reports it, as it does from time to time.
  void is_at(double y) {
    play(format_text("jog 50 %g 9", y));
    reply(format_text("N4B01X%XY%XZ%X\r\n", 50 * kMm, int(y * kMm), 9 * kMm));
    settle();
  }

  // Carries bytes as the port process does. The controller gets all that the link can send first.
  bool exchange() {
    bool busy = false;
    while (link.turn()) busy = true;
    for (std::string bytes; !(bytes = written()).empty(); sent += bytes) {
      const std::size_t purged = bytes.find("m42");
      const std::size_t until = purged == bytes.npos ? bytes.size() : bytes.find('\n', purged) + 1;
      controller.receive(bytes.substr(0, until), 0);
      if (purged != bytes.npos && after_purge) after_purge();
      controller.receive(bytes.substr(until), 0);
    }
    for (const char byte : controller.take_output(0)) {
      if (byte == kXon || byte == kXoff)
        reply({&byte, 1});
      else if (reader_.take(static_cast<uint8_t>(byte)))
        reply(reader_.line());
      else
        continue;
      busy |= link.turn();
    }
    return busy;
  }
  void settle() {
    while (exchange()) continue;
  }
  std::vector<int> lines_of_hits() {
    std::vector<int> lines;
    for (const SetPoint& hit : hits()) {
      EXPECT_EQ(hit.ijk[0], hit.tip_address);
      EXPECT_NEAR(hit.xyz[0], hit.tip_address, 1e-3) << "the hit of another touch";
      lines.push_back(hit.tip_address);
    }
    return lines;
  }
  void expect_given_up(int error, int line) {
    EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
    EXPECT_EQ(cv()->jump_error, error);
    EXPECT_EQ(last.get<ServoErrorRecord>().line, line);
    EXPECT_TRUE(line < 0 || ring_buffer()->command_in_work == line);
  }
  // As the measuring program does after it has taken the error.
  void expect_to_work_again() {
    hits();
    PutJumpError(0);
    play("release"), play("jog 50 100 9");
    touch(9);
    settle();
    EXPECT_THAT(lines_of_hits(), ElementsAre(9));
    EXPECT_THAT(answers(), IsEmpty());
  }

  sim::Machine machine{{}};
  sim::OwnController controller{machine};
  std::string sent;
  int event_touch = -1;
  std::function<void()> after_purge;  // it has been carried out, and its replies are on their way

 private:
  std::string event_;
  LineReader reader_{false};
};

struct Accident {
  const char* event;
  int given_up;  // 0: the link mends it
};
void PrintTo(const Accident& accident, std::ostream* out) { *out << accident.event; }
class OwnAccident : public OwnRecovery, public testing::WithParamInterface<Accident> {};
INSTANTIATE_TEST_SUITE_P(, OwnAccident,
                         testing::Values(Accident{"bump", 0}, Accident{"hang 1", 0},
                                         Accident{"hang 4", 0}, Accident{"hang 5", 265},
                                         Accident{"miss", 321}, Accident{"deflect", 192},
                                         Accident{"estop", 21}, Accident{"error 20", 20},
                                         Accident{"error 23", 23}, Accident{"error 95", 95},
                                         Accident{"error 300", 300}, Accident{"error 213", 75},
                                         Accident{"damage X", 76}),
                         [](const auto& row) { return std::to_string(row.index); });

TEST_P(OwnAccident, IsMendedOrReportedOnceWithItsLine) {
  const auto [event, given_up] = GetParam();
  SCOPED_TRACE(event);
  for (const int line : {41, 42, 43}) touch(line);
  before_touch(2, event);
  settle();
  if (!given_up) {
    EXPECT_THAT(answers(), IsEmpty());
    EXPECT_THAT(lines_of_hits(), ElementsAre(41, 42, 43));
    return;
  }
  expect_given_up(given_up, 42);
  EXPECT_EQ(lines_of_hits().size(), given_up == 265 ? 2u : 1u);
  EXPECT_EQ(cv()->wrist_off, given_up == 95);
  expect_to_work_again();
}

TEST_F(OwnRecovery, AMoveIntoThePartIsNotMadeAgain) {
  queue(32, format_text("GZ%X", -5 * kMm), 7, 100, -5);
  settle();
  expect_given_up(192, 7);
  EXPECT_THAT(sent, Not(HasSubstr("M58")));
}

TEST_F(OwnRecovery, AMoveThatIsInterruptedEveryTimeIsGivenUp) {
  controller.before_command = [this, last = 0](int, int touch) mutable {
    if (std::exchange(last, touch) != touch) play("bump");
  };
  touch(7);
  settle();
  expect_given_up(192, 7);
}

TEST_F(OwnRecovery, AProbeThatRattlesIsPurgedAsOftenAsItStopsTheMachine) {
  int bumps = 4;
  after_purge = [&] {
    if (bumps-- > 0) play("bump");
  };
  for (const int line : {41, 42, 43}) touch(line);
  before_touch(2, "bump");
  settle();
  EXPECT_THAT(answers(), IsEmpty());
  EXPECT_THAT(lines_of_hits(), ElementsAre(41, 42, 43));

  after_purge = [&] { play("bump"); };
  for (const int line : {44, 45}) touch(line);
  before_touch(5, "bump");
  settle();
  expect_given_up(75, 44);
  after_purge = nullptr;
  control(kPurgeLink);
  settle();
  expect_to_work_again();
}

// The probe rattles once more while the controller is made ready to go on.
TEST_F(OwnRecovery, ASecondStopIsMendedOrReportedHoweverSoonItFollows) {
  int mended = 0;
  for (int later = 1; later <= 8; ++later) {
    SCOPED_TRACE(later);
    controller.before_command = [&, first = 0](int command, int) mutable {
      if (first == 0) first = command + 1;
      if (command == first || command == first + later) play("bump");
    };
    for (const int line : {41, 42}) touch(line);
    settle();
    if (answers().empty()) {
      EXPECT_THAT(lines_of_hits(), ElementsAre(41, 42));
      ++mended;
    }
    control(kPurgeLink);
    settle();
    hits(), PutJumpError(0);
  }
  EXPECT_GE(mended, 6);
}

TEST_F(OwnRecovery, AnErrorDuringAPurgeIsJudgedByWhatItIs) {
  after_purge = [this] { play("estop"), after_purge = nullptr; };
  touch(41);
  before_touch(1, "bump");
  settle();
  expect_given_up(21, 41);
  EXPECT_THAT(sent, Not(HasSubstr("M58")));
  expect_to_work_again();
}

TEST_F(OwnRecovery, ErrorsThatBelongToNoMoveSendNothingAgain) {
  control(kPurgeLink);
  settle();
  PutJumpError(0);
  touch(5);  // from slot 0 on, which such an error seems to name
  settle();
  play("bump");
  settle();
  expect_given_up(192, -1);
  EXPECT_THAT(lines_of_hits(), ElementsAre(5));

  PutJumpError(0);
  queue(32, "GZ7530", 6);
  while (link.turn()) continue;
  written();
  reply("N20H4\r\n");
  settle();
  expect_given_up(75, 6);
  expect_to_work_again();
}

TEST_F(OwnRecovery, AMachineThatIsNotHomedStillAnswers) {
  machine = sim::Machine({.homed = false});
  queue(3, "M80");
  control(kReadConstants);
  settle();
  queue(6, "M80"), queue(4, "M80"), queue(32, "GZ7530", 8);
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerMoveEnded, kAnswerServoError));
  EXPECT_EQ(cv()->jump_error, 128);
}

TEST_F(OwnRecovery, NothingMovesAgainBeforeThePauseHasEnded) {
  control(kPauseMachine);
  touch(41);
  settle();
  play("bump");
  play("jog 80 70 30");
  settle();
  EXPECT_EQ(machine.pose(0).at[2], 30);
  control(kContinueMachine);
  settle();
  EXPECT_EQ(machine.pose(0).at[1], 100) << "an axis that the line had left out";
  EXPECT_THAT(lines_of_hits(), ElementsAre(41));
}

// From there nobody has seen that the way to the next target is free.
TEST_F(OwnRecovery, AMoveIsDroppedWhenThePausedProbeWasDrivenElsewhere) {
  const auto pause = [&](bool amid_touch, double driven, bool takes_hits = false) {
    takes_hits ? queue(kSwitchHitsOn, "M54") : queue(kSwitchPrintsOff, "M80");
    settle();
    is_at(100);
    control(kPauseMachine);
    settle();
    if (amid_touch) queue(33, format_text("GX%XZ%X", 50 * kMm, -6 * kMm), 50, 50, -6), settle();
    control(kContinueMachine);
    settle();
    EXPECT_TRUE(machine.held() || takes_hits) << "until it is known where it stands";
    is_at(100 + driven);
    if (!amid_touch) touch(50), settle();
  };
  cv()->LearnMode = kExecuteMode;
  cv()->report_rate = 100;
  for (const bool amid_touch : {false, true}) {
    SCOPED_TRACE(amid_touch);
    pause(amid_touch, amid_touch ? 0.2 : 1.1);
    expect_given_up(79, 50);
    EXPECT_EQ(machine.pose(0).at[2], 9);
    EXPECT_THAT(hits(), IsEmpty());
    PutJumpError(0);

    pause(amid_touch, amid_touch ? 0.05 : 0.9);
    EXPECT_EQ(hits().size(), 1u);
    pause(amid_touch, 20, true);
    EXPECT_EQ(hits().size(), 1u) << "hits by hand are awaited";
    EXPECT_THAT(answers(), IsEmpty());
  }
}

TEST_F(OwnRecovery, APauseHoldsThoughTheLastOneHasOnlyJustEnded) {
  cv()->LearnMode = kExecuteMode;
  cv()->report_rate = 100;
  for (const double driven : {0, 20}) {
    is_at(100);
    control(kPauseMachine), settle();
    touch(50);
    is_at(100 + driven);
    control(kContinueMachine), control(kPauseMachine), settle();
    is_at(100 + driven);
    EXPECT_TRUE(machine.held() && hits().empty());
    control(kContinueMachine), settle();
    is_at(100 + driven);
    if (driven)
      expect_given_up(79, 50);
    else
      EXPECT_EQ(hits().size(), 1u);
  }
}

// It reports no place between the two pauses.
TEST_F(OwnRecovery, WhoPausesAMachineThatHasJustSetOutHasntDrivenIt) {
  cv()->LearnMode = kExecuteMode;
  cv()->report_rate = 100;
  is_at(100);
  control(kPauseMachine), settle();
  control(kContinueMachine), settle();
  is_at(100);
  control(kPauseMachine), settle();
  is_at(95);
  control(kContinueMachine), settle();
  is_at(95);
  touch(50), settle();
  EXPECT_EQ(hits().size(), 1u);
}

TEST_F(OwnRecovery, APauseIsObeyedThoughItComesWhileRepliesAreDropped) {
  touch(41);
  while (link.turn()) continue;
  reply("n120H802\r\n"), reply("N4B67H1\r\n");  // an unexpected touch, and the purge begins
  while (link.turn()) continue;
  written();
  reply("N4B63\r\n");
  control(kPauseMachine);
  settle();
  EXPECT_THAT(sent, HasSubstr("NAAm40"));
  EXPECT_THAT(sent, Not(HasSubstr("M58")));
}

TEST_F(OwnRecovery, XoffKeepsRingLinesBackButNotHoldAndPurge) {
  play("xoff");
  settle();
  sent.clear();
  touch(41);
  control(kPauseMachine);
  settle();
  EXPECT_EQ(sent, "NAAm40\r\n");
  control(kPurgeLink);
  settle();
  EXPECT_THAT(sent, HasSubstr("m42"));
  expect_to_work_again();
}

TEST_F(OwnRecovery, NoSlotIsOverwrittenBeforeItsHitHasCome) {
  std::vector<int> lines;
  for (int line = 1; line <= 360; ++line) {
    // The line takes all it is given, and the controller reads only when the ring is full.
    while (NumberToBeRead() + 3 > CUTOFF) exchange();
    touch(line);
    lines.push_back(line);
    while (link.turn()) continue;
  }
  settle();
  EXPECT_EQ(lines_of_hits(), lines);
}

TEST_F(OwnRecovery, NoMoveIsLeftOutThoughTheLineTakesMoreThanTheRingHolds) {
  queue(32, "GX", 0, 0, 100);
  settle();
  controller.before_command = [this, first = true](int, int) mutable {
    if (std::exchange(first, false)) play("bump");
  };
  for (int x = 1; x <= 200; ++x) {
    while (NumberToBeRead() >= CUTOFF) exchange();
    queue(32, format_text("GX%X", x * kMm), x, x, 100);
    while (link.turn()) continue;
  }
  settle();
  EXPECT_THAT(answers(), IsEmpty());
  EXPECT_THAT(sent, HasSubstr("N220GX2710YF4240ZF4240")) << "the interrupted move, made again";
  EXPECT_EQ(machine.pose(0).at[0], 200);
}

TEST_F(OwnRecovery, AnEmergencyStopIsNotTakenForTheTouchThatCameWithIt) {
  touch(41);
  controller.before_command = [this](int, int touch) {
    if (touch == 1 && !machine.emergency_stop()) play("bump"), play("estop");
  };
  settle();
  expect_given_up(21, 41);
  EXPECT_THAT(sent, Not(HasSubstr("M58")));
}

// The test is the controller, whose machine halts half way.
class HaltedMove : public OwnRecovery {
 protected:
  HaltedMove() {
    test::copy_settings(tree);
    SettingsFile settings;
    EXPECT_EQ(settings.InitSysconfed(kVarel), 0);
    settings.conf[setting::kRotaryTable].set(1);
    EXPECT_EQ(settings.WriteSysConfigFile(kVarel), 1);
    control(kReadConstants), control(kReadConstants);
    settle();
  }
  void begin_move(int tag, const std::string& fields, int table_deg) {
    RingSlot slot;
    slot.line = slot.command = 7;
    number_ = format_text("%X", GetEndSlotIndex() * 256 + tag);
    slot.text = 'N' + number_ + fields;
    slot.target[3] = table_deg * kMm;
    ASSERT_EQ(PutNext(slot), 0);
    while (link.turn()) continue;
  }
  // An unexpected touch. The last line that the link sends after it.
  std::string halt_at(const std::string& position) {
    std::string lines;
    const std::string replies[] = {'n' + number_ + "H802", "N4B67H1", "N4B63", "N4B70",
                                   "N4B69" + position};
    for (const std::string& line : replies) {
      reply(line + "\r\n");
      while (link.turn()) continue;
      lines += written();
    }
    return lines.substr(lines.rfind('N'));
  }

 private:
  std::string number_;
};

TEST_F(HaltedMove, OfTheTableGoesOnWithoutAnExtraTurn) {
  const auto w = [](int degrees) { return format_text("W%X", degrees * kMm); };
  const struct {
    int target;
    std::pair<int, int> halts[3];  // where, and the target that is sent then
  } turns[] = {{380, {{355, 380}, {365, 20}, {12, 20}}},
               {-20, {{5, -20}, {-5, 340}, {350, 340}}},
               {300, {{10, 300}, {200, 300}, {300, 300}}}};
  for (const auto& [target, halts] : turns) {
    begin_move(kTurnTable, "GE" + w(target), target);
    for (const auto& [where, then] : halts)
      EXPECT_THAT(halt_at(w(where)), testing::EndsWith("GEXYZ" + w(then) + "\r\n")) << where;
    control(kPurgeLink);
    settle();
    PutJumpError(0);
  }
}

TEST_F(HaltedMove, OnALongArcIsNotMadeAgain) {
  begin_move(34, "GDXYZI2710JK", 0);
  EXPECT_THAT(halt_at("X2710Y2710"), HasSubstr("GDXYZWI2710JK"));
  begin_move(34, "G1AXYZI2710JK", 0);
  EXPECT_THAT(halt_at("X2710Y2710"), Not(HasSubstr("G1A")));
  expect_given_up(192, 7);
}

TEST_F(OwnRecovery, AHitOfAHardProbeHasTheWayThatItCame) {
  constexpr int kHitsByPrintButton = 15;
  cv()->tip.data.probetype = 0;
  queue(kHitsByPrintButton, "M80");
  settle();
  for (const char* event : {"touch 5 5 9  0 0 -1", "jog 20 5 9", "jog 50 45 9", "print"})
    play(event), settle();
  const std::vector<SetPoint> taken = hits();
  ASSERT_EQ(taken.size(), 1u);
  EXPECT_THAT(taken[0].ijk, ElementsAre(DoubleNear(0.6, 1e-3), DoubleNear(0.8, 1e-3), 0));
}

TEST_F(OwnRecovery, AHitFromBeforeAPurgeIsNotStored) {
  touch(41);
  while (link.turn()) continue;
  control(kPurgeLink);
  settle();
  EXPECT_THAT(hits(), IsEmpty());
}

}  // namespace
}  // namespace qt7::ctl
