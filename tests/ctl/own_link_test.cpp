// The controller with the maker's own protocol is played line by line.
#include "ctl/own_link.h"

#include "qt7/foundation/language/servo_db.h"
#include "tests/ctl/link_test.h"
#include "tests/support/vocabulary.h"

namespace qt7::ctl {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

TEST(OwnReplies, CommandsAndReplies) {
  EXPECT_EQ(own_command(1, 'S', 32, 'L', 100), "N4B01S20L64");
  EXPECT_EQ(own_move(96, {0, {-1, 2, 3, 4}, 5, 6, 7, 32}, false), "N4B60G0XFFFFFFFFY2Z3Q5V6R7P20");
  struct Case {
    const char* line;
    int slot, tag;
  };
  for (const Case& c : {Case{"N4B21", 75, 33}, Case{"N00000321X5", 3, 33}, Case{"n63", 0, 99}}) {
    EXPECT_EQ(read_head(c.line)->slot, c.slot) << c.line;
    EXPECT_EQ(read_head(c.line)->tag, c.tag) << c.line;
  }
  EXPECT_LE(read_head("N80000121")->slot, 0) << "no slot of the ring";
  EXPECT_FALSE(read_head("POS 1,2"));
  StatusBytes bytes;
  EXPECT_TRUE(read_status_bytes("N321H10805\r\n", "Hh", bytes));
  EXPECT_EQ(bytes[0], 0x05);
  EXPECT_EQ(bytes[1], 0x08);
  EXPECT_EQ(bytes[2], 0x01);
}

TEST(ScanFilter, KeepsPointsBySpacingOfAxesOrAlongTheWay) {
  ScanFilter filter;
  const double side[] = {0.6, 0, 0}, near[] = {0.5, 0.5, 0.5}, far[] = {0.8, 0.8, 0.8};
  filter.start(0.5, 0.5, 0.5);
  EXPECT_TRUE(filter.AddScanPoint(side));
  filter.start(-1, 0, 0);
  EXPECT_FALSE(filter.AddScanPoint(near));
  EXPECT_TRUE(filter.AddScanPoint(far));
}

class OwnLinkTest : public LinkTest<OwnLink> {
 protected:
  OwnLinkTest() {
    test::copy_vocabulary(tree);
    EXPECT_EQ(InitServoErrorDb(), 0);
    for (double& scale : cv()->axis_scale) scale = 1000;
    cv()->report_rate = 100;
    reply("N06");  // ready for work
    settle();
  }
  void queue(std::string_view text, int32_t line, std::array<int32_t, 4> target = {}) {
    RingSlot slot;
    slot.line = line;
    slot.text = text;
    slot.ijk[0] = 1;
    slot.tip_address = 1000 + line;
    std::copy(target.begin(), target.end(), slot.target);
    ASSERT_EQ(PutNext(slot), 0);
  }
  std::string settle() {
    while (link.turn()) continue;
    return written();
  }
};

TEST_F(OwnLinkTest, TheAnswerToAPurgeThatWasCutOffIsNoNewError) {
  cv()->kill_request = 1;
  EXPECT_THAT(settle(), testing::HasSubstr("N4B63m80"));
  control(kPurgeLink);
  settle();
  for (const char* asks : {"", "N4B64m81\r\n"}) {
    reply("N4B63H100\r\n");
    EXPECT_EQ(settle(), asks);
  }
}

TEST_F(OwnLinkTest, HitsCarryTheirCommandsValues) {
  queue("N21GAX64", 5);
  queue("N121GAX64", 6);
  EXPECT_EQ(settle(), "N21GAX64\r\nN121GAX64\r\n");
  reply("N121X3E8YFFFFFC18Z0H0\r\n");
  reply("N80000121X3E8H0\r\n");
  settle();
  const std::vector<SetPoint> measured = hits();
  ASSERT_EQ(measured.size(), 1u);
  EXPECT_THAT(measured[0].xyz, ElementsAre(1, -1, 0));
  EXPECT_EQ(measured[0].tip_address, 1006);
}

TEST_F(OwnLinkTest, AMissedTouchIsPurgedAndGivenUpWithItsLine) {
  queue("N20GAX64", 4);
  queue("N121GAX64", 5);
  queue("N220GAX64", 6);
  settle();
  reply("N121H4\r\n");  // the move met nothing
  EXPECT_EQ(settle(),
            "\r\nN4B60m40\r\nN4B60m42\r\nN4B60m43\r\nN4B60m41\r\nN4B63m80\r\nN4B60M55\r\n");
  queue("N320GAX64", 7);
  EXPECT_EQ(settle(), "") << "nothing is sent before the purge has ended";
  reply("N4B63\r\n");
  EXPECT_EQ(settle(), "N4B60m95\r\nN4B01S20L64\r\nN4B60S24\r\nN4B70m80\r\n");
  reply("N4B70\r\n");
  settle();
  EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
  EXPECT_EQ(last.get<ServoErrorRecord>().line, 5);
  EXPECT_EQ(cv()->jump_error, 321);
  EXPECT_EQ(NumberToBeRead(), 0);
}

TEST_F(OwnLinkTest, TheOperatorTakesAMissedTouchByHand) {
  link.ask_for_touch = [](std::string_view reason, std::string& line) {
    EXPECT_THAT(reason, StartsWith("The probe found no surface"));
    line = "N4B21X7D0\r\n";
    return true;
  };
  queue("N21GAX64", 5, {100, 0, 0, 0});
  queue("N125GCX64", 6, {100, -1, 0, 0});
  settle();
  reply("N21H4\r\n");
  settle();
  reply("N4B63\r\n");
  settle();
  reply("N4B70\r\n");
  EXPECT_EQ(settle(), "N4B21M54\r\nN4B60M55\r\nN4B60S23\r\nN4B69M58\r\nN4B60M55\r\n");
  const std::vector<SetPoint> measured = hits();
  ASSERT_EQ(measured.size(), 1u);
  EXPECT_EQ(measured[0].xyz[0], 2);
  EXPECT_EQ(measured[0].tip_address, 1005) << "not what ring slot 75 holds";
  reply("N4B69X7D0\r\n");
  EXPECT_EQ(settle(), "N4B60G0X7D0Y0Z0Q0V0R5P20\r\nN125GCX64YFFFFFFFFZ\r\n")
      << "the operator has moved every axis";
}

TEST_F(OwnLinkTest, WithoutItsCorrectionTheMachineMakesNoFurtherMove) {
  cv()->volcomp_switch = 1;  // and no server
  queue("N21GAX64", 5);
  queue("N120GAX64", 6);
  settle();
  reply("N21X64\r\n");
  EXPECT_THAT(settle(), StartsWith("\r\nN4B60m40\r\n"));
  EXPECT_EQ(cv()->jump_error, -83);
  EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
  EXPECT_EQ(last.get<ServoErrorRecord>().line, 5);
  EXPECT_EQ(hits().size(), 0u);
}

TEST_F(OwnLinkTest, ATouchThatCanNotBeStoredIsAnErrorOfItsLine) {
  PointBuffer out_of_reach;
  out_of_reach.semaphore = kNoSemaphores;
  use_point_buffer(&out_of_reach);
  link.ask_for_touch = [](std::string_view, std::string& line) {
    line = "N4B21X7D0\r\n";
    return true;
  };
  for (const bool by_hand : {false, true}) {
    SCOPED_TRACE(by_hand);
    PutJumpError(0);
    queue("N21GAX64", 5);
    settle();
    reply(by_hand ? "N21H4\r\n" : "N21X64\r\n");
    settle();
    if (by_hand) {
      reply("N4B63\r\n");
      settle();
      reply("N4B70\r\n");
      settle();
    }
    EXPECT_EQ(cv()->jump_error, kErrHitBufferLock);
    EXPECT_THAT(answers(), ElementsAre(kAnswerServoError));
    EXPECT_EQ(last.get<ServoErrorRecord>().line, 5);
    reply("N4B63\r\n");  // of the purge that follows
    settle();
    control(kPurgeLink);
    settle();
    reply("N4B63\r\n");
    settle();
  }
  use_point_buffer(nullptr);
}

TEST_F(OwnLinkTest, FullResetAndConfiguration) {
  queue("N20GAX64", 4);
  control(kPurgeLink);
  EXPECT_EQ(settle(),
            "\r\nN4B60m40\r\nN4B60m42\r\nN4B60m43\r\nN4B60m41\r\nN4B60m95\r\nN4B01S20L64\r\n"
            "N4B60S24\r\n");
  EXPECT_EQ(cv()->jump_error, 1);
  EXPECT_EQ(NumberToBeRead(), 0);
  control(kResetHits);
  EXPECT_EQ(settle(), "") << "no commands wait";
}

}  // namespace
}  // namespace qt7::ctl
