// The link process against the simulated controller.
#include "ctl/brand_link.h"

#include <poll.h>
#include <pty.h>

#include "ctl/line_reader.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/ipc/messages/command_tags.h"
#include "sim/machine/controllers/brand.h"
#include "tests/ctl/link_test.h"
#include "tests/support/vocabulary.h"

namespace qt7::ctl {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class BrandLinkTest : public LinkTest<BrandLink> {
 protected:
  BrandLinkTest() {
    control(kProgramActive);
    EXPECT_EQ(machine.load("plane 0 0 0  0 0 1\nbore 50 50 0  0 0 -1  10"), "");
  }

  void queue(int32_t tag, std::string_view text, int32_t line = 1, int16_t selector = 0) {
    RingSlot slot;
    slot.line = slot.command = line;
    slot.tag = tag;
    slot.text = text;
    slot.ijk[2] = -1;
    slot.tip_address = 1000 + line;
    slot.diameter_selector = selector;
    ASSERT_EQ(PutNext(slot), 0);
  }

  // Lets everybody work until nothing more happens. What was sent is kept.
  void settle(bool controller_answers = true) {
    for (bool busy = true; busy;) {
      busy = link.turn();
      const std::string bytes = written();
      busy |= !bytes.empty();
      sent += bytes;
      if (controller_answers) controller.receive(bytes, 0);
      for (const char byte : controller.take_output(0))
        if (reader_.take(static_cast<uint8_t>(byte))) {
          busy = true;
          reply(reader_.line());
        }
    }
  }
  void happens(const char* event) {
    EXPECT_EQ(controller.play(event, 0), "");
    settle();
  }

  sim::Machine machine{{}};
  sim::BrandController controller{machine};
  std::string sent;

 private:
  LineReader reader_{true};
};

constexpr const char* kTouchAt20 = "PROBE 20.0000,20.0000,0.0000,0.0,0.0000,0.0000,1.0000\r\n";

TEST_F(BrandLinkTest, EachHitCarriesWhatWasStoredWithItsCommand) {
  queue(32, "MOVABS 20.0000,20.0000,30.0000\r\n", 4);
  queue(1, "GETPOS\r\n", 4);
  queue(33, kTouchAt20, 5, 2);
  queue(33, "PROBE 25.0000,20.0000,0.0000,0.0,0.0000,0.0000,1.0000\r\n", 6);
  queue(1, "GETPOS\r\n", 7);
  settle();
  const std::vector<SetPoint> measured = hits();
  ASSERT_EQ(measured.size(), 2u);
  EXPECT_NEAR(measured[0].xyz[2], 0, 1e-3);
  EXPECT_EQ(measured[0].xyz[0], 20);
  EXPECT_EQ(measured[0].ijk[2], -1);
  EXPECT_EQ(measured[0].tip_address, 1005);
  EXPECT_EQ(measured[0].diameter_selector, 2);
  EXPECT_EQ(measured[1].tip_address, 1006);
  EXPECT_EQ(measured[1].diameter_selector, 0);
  EXPECT_EQ(cv()->counter_xyz[0], 25);
  EXPECT_EQ(cv()->motions_in_flight, 0);
}

TEST_F(BrandLinkTest, TenUnansweredCommandsStopTheSending) {
  for (int i = 0; i < 12; ++i) queue(32, "MOVABS 1.0,2.0,30.0\r\n");
  settle(false);
  EXPECT_EQ(NumberToBeRead(), 2);
  EXPECT_TRUE(cv()->link_busy);
  EXPECT_EQ(cv()->motions_in_flight, 10);
  reply("%\r\n");
  settle(false);
  EXPECT_EQ(NumberToBeRead(), 1) << "one answer, one further command";
}

TEST_F(BrandLinkTest, PositionsAreAnsweredUnderTheCodeThatWasAskedFor) {
  struct Case {
    int32_t tag;
    const char* text;
    int32_t code;
  };
  for (const Case& c :
       {Case{5, "GETPOS\r\n", kAnswerPosition}, Case{4, "SHOW MOVABS\r\n", kAnswerMoveEnded},
        Case{22, "SHOW MOVABS\r\n", kAnswerPosition}, Case{9, "GETPOS\r\n", kAnswerOutputs},
        Case{10, "GETPOS\r\n", kAnswerInputs}}) {
    queue(c.tag, c.text);
    settle();
    EXPECT_THAT(answers(), ElementsAre(c.code)) << "tag " << c.tag;
  }
  queue(38, "MOVABS 1.5,2.0,30.0,90.0\r\n");
  queue(22, "SHOW MOVABS\r\n");
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerPosition));
  EXPECT_EQ(last.get<PositionRecord>().xyz[0], 1.5);
  EXPECT_EQ(last.get<PositionRecord>().table_angle, 90);
}

TEST_F(BrandLinkTest, UnterminatedTextGetsItsLineEndAndControlBytesNone) {
  queue(95, "??outwriteo0A");
  queue(80, "\x02");
  queue(95, "\x1a");
  queue(25, "");
  queue(5, "GETPOS\r\n");
  settle();
  EXPECT_THAT(sent, HasSubstr("??outwriteo0A\r\n\x02\x1aGETPOS\r\n"));
  EXPECT_THAT(answers(), ElementsAre(kAnswerPosition)) << "nothing is left unanswered";
}

TEST_F(BrandLinkTest, AMissedTouchNamesItsLineAndStopsTheRest) {
  queue(1, "GETPOS\r\n", 8);
  queue(33, "PROBE 50.0000,50.0000,0.0000,0.0,0.0000,0.0000,1.0000\r\n", 9);
  queue(33, kTouchAt20, 10);
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
  EXPECT_EQ(last.get<ServoErrorRecord>().line, 9);
  EXPECT_EQ(ring_buffer()->command_in_work, 9);
  EXPECT_EQ(cv()->jump_error, 321);
  EXPECT_TRUE(hits().empty());
  EXPECT_EQ(NumberToBeRead(), 0);

  control(kPurgeLink);
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerPurged));
  PutJumpError(0);
  queue(33, kTouchAt20, 11);
  settle();
  EXPECT_EQ(hits().size(), 1u) << "the machine goes on after a purge";
}

TEST_F(BrandLinkTest, TheOperatorTakesAMissedTouchByHand) {
  link.ask_for_touch = [](std::string_view, std::string& line) {
    line = "POINT 41.0,50.0,-3.0,0.0\r\n";
    return true;
  };
  queue(33, "PROBE 50.0000,50.0000,0.0000,0.0,0.0000,0.0000,1.0000\r\n", 9);
  queue(33, kTouchAt20, 10);
  settle();
  EXPECT_TRUE(answers().empty());
  const std::vector<SetPoint> measured = hits();
  ASSERT_EQ(measured.size(), 2u);
  EXPECT_EQ(measured[0].xyz[0], 41);
  EXPECT_EQ(measured[0].tip_address, 1009);
  EXPECT_EQ(measured[1].tip_address, 1010);
}

TEST_F(BrandLinkTest, ErrorsBecomeServoErrors) {
  test::copy_vocabulary(tree);
  EXPECT_EQ(InitServoErrorDb(), 0);
  struct Case {
    const char* event;
    int jump_error;
    const char* text;
    std::string touch = kTouchAt20;
  };
  for (const Case& c :
       {Case{"deflect", 192, ""}, Case{"deflect", 192, "", "PROBENR" + std::string(kTouchAt20 + 5)},
        Case{"fail Machine Air Pressure is low", 20, ""}, Case{"fail Excess Lag Error", 32, ""},
        Case{"fail Door is open", 265, "Door is open"},
        Case{"fail The machine is not homed", 265, "from the operator shell"}}) {
    EXPECT_EQ(controller.play(c.event, 0), "");
    queue(33, c.touch.c_str(), 3);
    settle();
    EXPECT_EQ(cv()->jump_error, c.jump_error) << c.event;
    EXPECT_THAT(answers(), ElementsAre(kAnswerServoError)) << c.event;
    EXPECT_THAT(last.get<ServoErrorRecord>().text.str(), HasSubstr(c.text));
    PutJumpError(0);
  }
  control(kProgramIdle);
  happens("estop");
  EXPECT_EQ(cv()->jump_error, 21) << "also while nothing runs";
}

TEST_F(BrandLinkTest, APauseStopsTheMachineAndNothingIsDoneTwice) {
  queue(33, kTouchAt20, 1);
  settle();
  control(kPauseAndAbort);
  settle();
  queue(33, kTouchAt20, 2);
  queue(33, kTouchAt20, 3);
  settle();
  EXPECT_EQ(hits().size(), 1u) << "no move during the pause";
  control(kContinueMachine);
  settle();
  EXPECT_EQ(hits().size(), 2u);
}

// From there nobody has seen that the way to the next target is free.
TEST_F(BrandLinkTest, AMoveIsDroppedWhenThePausedProbeWasDrivenElsewhere) {
  enum Where { kAmidMove, kBetweenMoves };
  const auto pause = [&](Where where, const char* jog, bool takes_hits = false) {
    queue(takes_hits ? kSwitchHitsOn : kSwitchPrintsOff, "");
    settle();
    happens("jog 5 5 30");
    if (where == kBetweenMoves) control(kPauseMachine), settle();
    queue(32, "MOVABS 20.0000,20.0000,30.0000\r\n", 7);
    queue(33, kTouchAt20, 8);
    if (where == kAmidMove) {
      while (link.turn()) continue;
      control(kPauseMachine);
      machine.hold(0);
      settle();
    }
    happens(jog);
    sent.clear();
    control(kContinueMachine);
    settle();
  };
  cv()->LearnMode = kExecuteMode;
  for (const Where where : {kAmidMove, kBetweenMoves}) {
    SCOPED_TRACE(where);
    pause(where, "jog 5 6.1 30");
    EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
    EXPECT_EQ(cv()->jump_error, 79);
    EXPECT_EQ(last.get<ServoErrorRecord>().line, 7);
    EXPECT_EQ(ring_buffer()->command_in_work, 7);
    EXPECT_EQ(machine.pose(0).at[1], 6.1);
    EXPECT_TRUE(hits().empty());
    control(kPurgeLink);
    settle();
    PutJumpError(0);
    answers();

    pause(where, "jog 5 5.9 30");
    EXPECT_EQ(hits().size(), 1u);
    pause(where, "jog 80 5 30", true);
    EXPECT_EQ(hits().size(), 1u) << "hits by hand are awaited";
    EXPECT_THAT(answers(), testing::IsEmpty());
  }
}

TEST_F(BrandLinkTest, APauseHoldsThoughTheLastOneHasOnlyJustEnded) {
  cv()->LearnMode = kExecuteMode;
  for (const char* jog : {"jog 5 5 30", "jog 5 25 30"}) {
    happens("jog 5 5 30");
    control(kPauseMachine), settle();
    queue(33, kTouchAt20, 8);
    happens(jog);
    control(kContinueMachine), control(kPauseMachine), settle();
    EXPECT_TRUE(hits().empty()) << jog;
    control(kContinueMachine), settle();
    const bool was_driven = jog != std::string("jog 5 5 30");
    EXPECT_EQ(hits().size(), was_driven ? 0u : 1u);
    EXPECT_EQ(cv()->jump_error, was_driven ? 79 : 0);
  }
}

// Two moves are on their way when the operator pauses. What the controller says afterwards tells
// which of them it still carries out.
TEST_F(BrandLinkTest, AfterAPauseWhatTheControllerDroppedIsSentAgain) {
  struct Case {
    const char* state;
    const char* sent_again;
  };
  for (const Case& c : {Case{"BUSY\r\n", "MOVABS 2\r\nMOVABS 3\r\n"},
                        Case{"READY\r\n", "MOVABS 1\r\nMOVABS 2\r\nMOVABS 3\r\n"}}) {
    queue(32, "MOVABS 1\r\n");
    queue(32, "MOVABS 2\r\n");
    settle(false);
    control(kPauseMachine);
    queue(32, "MOVABS 3\r\n");
    control(kContinueMachine);
    settle(false);
    sent.clear();
    reply(c.state);
    settle(false);
    EXPECT_EQ(sent, c.sent_again) << c.state;
    EXPECT_EQ(cv()->motions_in_flight, 3) << c.state;
    for (int i = 0; i < 3; ++i) reply("%\r\n");
    settle(false);
    EXPECT_EQ(cv()->motions_in_flight, 0) << c.state;
  }
}

// Of the program's last touch only the wait for the end is unanswered then.
TEST_F(BrandLinkTest, APauseWhileTheProbeBacksOffFromATouchIsSeenThrough) {
  constexpr const char *kThere = "POS 20,20,2,0\r\n", *kAside = "POS 20,50,2,0\r\n";
  cv()->LearnMode = kExecuteMode;
  for (const char* place : {kThere, kAside}) {
    queue(kProbe, kTouchAt20);
    queue(kAwaitEndOfMove, "SHOW MOVABS\r\n");
    settle(false);
    reply("POINT 20,20,2,0\r\n");
    control(kPauseMachine), settle(false);
    reply(kThere), settle(false);
    sent.clear();
    control(kContinueMachine), settle(false);
    reply(place), settle(false);
    if (place == kAside) break;
    reply("BUSY\r\n"), settle(false);
    EXPECT_EQ(sent, "GETPOS \r\n\x02SHOW MOVABS\r\n");
    reply("MOVABS 20,20,5,0\r\n"), settle(false);
    EXPECT_THAT(answers(), ElementsAre(kAnswerMoveEnded));
  }
  EXPECT_EQ(cv()->jump_error, 79) << "it would be led back to the touch";
}

// As beside a question that the program asks.
TEST_F(BrandLinkTest, WhoeverDrivesInAPauseOfAMachineThatStandsMayGoOn) {
  cv()->LearnMode = kExecuteMode;
  control(kPauseMachine), settle();
  queue(kReportPosition, "GETPOS\r\n"), settle(false);
  control(kContinueMachine), settle(false);
  for (int place = 0; place < 2; ++place) reply("POS 20,50,2,0\r\n"), settle(false);
  EXPECT_EQ(cv()->jump_error, 0);
}

TEST_F(BrandLinkTest, ADamagedStateAfterAPauseIsAskedForAgain) {
  queue(32, "MOVABS 1\r\n");
  settle(false);
  control(kPauseMachine);
  control(kContinueMachine);
  settle(false);
  sent.clear();
  for (const char* state : {"BU?Y\r\n", "EADY\r\n", "READY\r\n"}) reply(state);
  settle(false);
  EXPECT_EQ(sent, "\x02\x02MOVABS 1\r\n");
}

TEST_F(BrandLinkTest, ButtonsAndTouchesByHandAreReportedWhenWanted) {
  happens("touch 20 20 5 0 0 -1");
  happens("done");
  EXPECT_TRUE(answers().empty());
  queue(14, "");
  queue(7, "");
  queue(12, "");
  settle();
  happens("touch 20 20 5 0 0 -1");
  EXPECT_THAT(answers(), ElementsAre(kAnswerHit));
  const std::vector<SetPoint> measured = hits();
  ASSERT_EQ(measured.size(), 1u);
  EXPECT_EQ(measured[0].ijk[2], -1);
  EXPECT_EQ(measured[0].tip_address, 77);
  happens("print");
  EXPECT_THAT(answers(), ElementsAre(kAnswerPrintButton));
  happens("done");
  EXPECT_THAT(answers(), ElementsAre(kAnswerDoneButton));
}

TEST_F(BrandLinkTest, ManyHitsLeaveRoomForAnswersInTheQueue) {
  queue(7, "");
  settle();
  for (int i = 0; i < 100; ++i) happens("touch 20 20 5 0 0 -1");
  queue(5, "GETPOS\r\n");
  settle();
  EXPECT_FALSE(link.must_end());
  EXPECT_EQ(hits().size(), 100u);
  EXPECT_EQ(answers().back(), kAnswerPosition);
}

TEST_F(BrandLinkTest, ConstantsReplaceTheOldFileOnlyWhenAllHaveCome) {
  const std::string file = "/u/qt7/sys_data/files/qt7varel.asc";
  tree.write(file, "old");
  happens("silence");
  control(kReadConstants);
  settle();
  EXPECT_EQ(tree.read(file), "old");
  happens("speak");
  control(kPurgeLink);
  settle();
  PutJumpError(0);
  answers();

  control(kReadConstants);
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerConstants));
  EXPECT_EQ(tree.read(file),
            "! Maximum position velocity\nVMAX 300.0 250.0 200.0 360.0 100.0 100.0\n"
            "! Maximum contact  velocity\nMAXVECV 40.0\n"
            "! Maximum acceleration\nMAX_ACCL 1500.0 1200.0 1000.0 360.0 100.0 100.0\n"
            "! Positive HW Limit\nP_HWLIM 1000.0 1200.0 800.0 0.0 180.0 105.0\n"
            "! Negative HW Limit\nM_HWLIM -10.0 -10.0 -10.0 0.0 -180.0 0.0\n");
  control(kAskFlyCapability);
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerFlyCapable));
}

TEST_F(BrandLinkTest, WristAnglesAndAWristThatIsOff) {
  queue(28, "SET_PAR HAVE_PH9,1\r\n");
  queue(5, "GETPOS\r\n");
  settle(false);
  reply("POS 1.0, 2.0, 3.0,4.0,0,0,0,15.0,-99.0\r\n");
  settle(false);
  EXPECT_THAT(answers(), ElementsAre(kAnswerPosition));
  const PositionRecord position = last.get<PositionRecord>();
  EXPECT_THAT(position.xyz, ElementsAre(1, 2, 3));
  EXPECT_THAT(position.wrist, ElementsAre(15, 0));
  EXPECT_EQ(position.table_angle, 4);
  EXPECT_TRUE(cv()->wrist_off);
  EXPECT_EQ(sent.find("HAVE_PH9"), std::string::npos);
}

TEST_F(BrandLinkTest, AScanByHandKeepsPointsByTheirSpacing) {
  const double spacing[] = {0.5, 0.5, 0.5};
  tree.write("/u/tmp/SCANRATEFILE", {reinterpret_cast<const char*>(spacing), sizeof spacing});
  happens("jog 10 10 10");
  queue(18, "");
  settle();
  hits();
  for (const char* place : {"jog 10.4 10 10", "jog 10.7 10 10", "jog 10.7 10.8 10"}) {
    EXPECT_EQ(controller.play(place, 0), "");
    queue(1, "GETPOS\r\n");
    settle();
  }
  EXPECT_EQ(hits().size(), 2u);
  happens("done");
  EXPECT_EQ(cv()->jog_box_event, 19);
}

TEST_F(BrandLinkTest, ADamagedReplyIsAnErrorAndNeverAValue) {
  for (const char* line :
       {"POINT 2?.0000,20.0000,0.0000,0.0000", "POINT 20.0000,20.0000,0.0000",
        "POINT 20.0000,20.00000.0000,0.0000", "POINT 20.0000,,0.0000,0.0000",
        "POINT 2e1,20.0000,0.0000,0.0000", "POINT nan,20.0000,0.0000,0.0000",
        "POINT?20.0000,20.0000,0.0000,0.0000", "P?INT 20.0000,20.0000,0.0000,0.0000",
        "OINT 20.0000,20.0000,0.0000,0.0000", "POINT 20.0000,20.0000,0.0000,0.0000\r?%",
        "%\rPOINT 20.0000,20.0000,0.0000,0.0000",
        "ERR?R 01,PROBE   ,TR_PRB01         ,No probe trigger",
        "?P\x8fUERROR 01,        ,TR_ESTOP         ,E-Stop Push-Button Pressed"}) {
    SCOPED_TRACE(line);
    queue(33, kTouchAt20, 7);
    queue(32, "MOVABS 1.0,2.0,30.0\r\n", 8);
    settle(false);
    sent.clear();
    reply(std::string(line) + "\r\n");
    settle(false);
    EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
    EXPECT_EQ(last.get<ServoErrorRecord>().line, 7);
    EXPECT_EQ(cv()->jump_error, 76);
    EXPECT_EQ(hits().size(), 0u);
    EXPECT_THAT(sent, testing::StartsWith("\x1a")) << "the move behind it isn't made";
    PutJumpError(0);
  }
  queue(1, "GETPOS\r\n");
  happens("damage POS");
  EXPECT_THAT(answers(), ElementsAre()) << "that one was only for the display";
}

TEST_F(BrandLinkTest, WithoutItsCorrectionTheMachineMakesNoFurtherMove) {
  cv()->volcomp_switch = 1;  // and no server
  queue(33, kTouchAt20, 7);
  queue(32, "MOVABS 1.0,2.0,30.0\r\n", 8);
  settle(false);
  sent.clear();
  reply("POINT 20.0000,20.0000,0.0000,0.0000\r\n");
  settle(false);
  EXPECT_THAT(sent, testing::StartsWith("\x1a"));
  EXPECT_EQ(cv()->jump_error, -83);
  EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
  EXPECT_EQ(last.get<ServoErrorRecord>().line, 7);
  EXPECT_EQ(ring_buffer()->command_in_work, 7);
  EXPECT_EQ(hits().size(), 0u);
}

TEST_F(BrandLinkTest, ATouchThatCanNotBeStoredIsAnErrorOfItsLine) {
  PointBuffer out_of_reach;
  out_of_reach.semaphore = kNoSemaphores;
  use_point_buffer(&out_of_reach);
  queue(7, "");
  settle();
  happens("touch 20 20 5 0 0 -1");  // by hand: the program finds the error when it waits
  EXPECT_EQ(cv()->jump_error, kErrHitBufferLock);
  EXPECT_THAT(answers(), ElementsAre());

  PutJumpError(0);
  queue(33, kTouchAt20, 7);
  settle();
  EXPECT_EQ(cv()->jump_error, kErrHitBufferLock);
  EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
  EXPECT_EQ(last.get<ServoErrorRecord>().line, 7);
  use_point_buffer(nullptr);
}

TEST_F(BrandLinkTest, DamagedConstantsKeepTheOldFile) {
  const std::string file = "/u/qt7/sys_data/files/qt7varel.asc";
  tree.write(file, "old");
  for (const char* noise : {"damage VMAX", "lose 300.0 1", "damage MAXVECV"}) {
    ASSERT_EQ(controller.play(noise, 0), "");
    control(kReadConstants);
    settle();
    EXPECT_THAT(answers(), ElementsAre(kAnswerServoError)) << noise;
    EXPECT_EQ(tree.read(file), "old") << noise;
    PutJumpError(0);
  }
}

TEST_F(BrandLinkTest, ADamagedStateOfTheControllersCorrectionFailsTheStart) {
  ASSERT_EQ(controller.play("lose EN", 0), "");
  control(kReadConstants);
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerConstants, kAnswerServoError));
}

TEST_F(BrandLinkTest, AnXoffHasItsLimitAndNeverKeepsAHoldBack) {
  int near_end, far_end;
  termios raw = {};
  cfmakeraw(&raw);
  raw.c_iflag |= IXON;
  raw.c_cc[VSTOP] = kXoff, raw.c_cc[VSTART] = kXon;
  ASSERT_EQ(openpty(&far_end, &near_end, nullptr, &raw, nullptr), 0);
  link.use_line(near_end);
  const auto xoff = [&] {  // the letter behind it tells that it has arrived
    char letter;
    ASSERT_EQ(write(far_end, "\x13x", 2), 2);
    for (pollfd input = {near_end, POLLIN, 0}; read(near_end, &letter, 1) != 1;)
      poll(&input, 1, 50);
  };
  const auto heard_until = [&](char end) {
    std::string bytes;
    for (char byte; !bytes.ends_with(end) && read(far_end, &byte, 1) == 1;) bytes += byte;
    return bytes;
  };
  link.write_limit_ms = 50;
  xoff();
  control(kPauseMachine);
  settle(false);
  EXPECT_EQ(heard_until('\x1a'), "\x1a");
  EXPECT_EQ(cv()->jump_error, 0);

  xoff();
  queue(1, "GETPOS\r\n");
  settle(false);
  EXPECT_EQ(heard_until('\x1a'), "GETPOS\r\n\x1a");
  EXPECT_EQ(cv()->jump_error, 78);
  EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));

  close(far_end);
  control(kPauseMachine);
  settle(false);
  EXPECT_TRUE(link.must_end()) << "a write that fails";
  close(near_end);
}

}  // namespace
}  // namespace qt7::ctl
