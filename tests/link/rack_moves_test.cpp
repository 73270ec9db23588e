// The rack with door and slide, which stands on the controller's outputs and inputs.
#include "qt7/link/rack/rack_moves.h"

#include <sys/socket.h>

#include <map>

#include "qt7/link/rack/tool_rack.h"
#include "tests/link/controller_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class Rack : public test::ControllerTest {
 protected:
  Rack() {
    ToolData = {};
    ToolData.rack = kRackSlide;
    cv()->controller_outputs[0] = 0x05;
    // It does what the outputs ask for, and keeps the inputs up to date.
    on_line = [this](const RingSlot& slot) {
      if (!slot.text.view().starts_with("??outwrite")) return false;
      const int outputs = std::stoi(slot.text.str().substr(11), nullptr, 16);
      EXPECT_EQ(outputs & 0xf, 5) << "the other outputs must stay";
      cv()->controller_outputs[0] = static_cast<uint8_t>(outputs);
      if (!stuck) cv()->controller_inputs[3] = moved_by(outputs & 0xf0);
      return true;
    };
  }
  ~Rack() override { ToolData = {}; }
  uint8_t moved_by(int outputs) {
    uint8_t& inputs = cv()->controller_inputs[3];
    if (outputs == 0x90) return inputs & 0x80 ? 0x90 : 0x80 | 0x10;  // open, slide back
    if (outputs == 0xa0) return 0xa0;
    if (outputs == 0x50) return 0x50;
    return inputs;
  }
  bool stuck = false;
};

TEST_F(Rack, OpensMovesAndCloses) {
  ASSERT_EQ(extendrack(), 0);
  EXPECT_EQ(sent(), (test::Lines{"??outwriteo95", "??outwriteoA5"}));
  ASSERT_EQ(extendrack(), 0);
  EXPECT_EQ(sent(), test::Lines{}) << "it is there already";
  ASSERT_EQ(retractrack(), 0);
  EXPECT_EQ(sent(), (test::Lines{"??outwriteo95", "??outwriteo55", "??outwriteo05"}));
  stuck = true;
  EXPECT_EQ(SetAndCheck({15, 0xa0, 0x20, 0, 3, 1}), kErrRackStuck);
  XdvName = 2;
  EXPECT_EQ(extendrack(), 0);
}

TEST_F(Rack, AnAbortIsNoJam) {
  stuck = true;
  fakes().CheckForAction = [this](const char* who) {
    return who == std::string("rack") ? kErrAborted : poll();
  };
  EXPECT_EQ(extendrack(), kErrAborted);
}

// The rack's own line. While the program pauses, the rack reads what it was sent and answers.
class RackLine : public Rack {
 protected:
  RackLine() {
    socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends);
    fakes().tool_changer_port = [this] { return ends[0]; };
    fakes().PrteAskOk = [this](auto...) { return confirmations-- > 0; };
    fakes().CheckForAction = [this](const char*) {
      for (char letter; read(ends[1], &letter, 1) == 1; letters += letter)
        if (answers.contains(letter)) send(ends[1], answers[letter], 10, 0);
      return poll();
    };
  }
  ~RackLine() override { close(ends[0]), close(ends[1]); }

  int ends[2], confirmations = 1;
  std::map<char, const char*> answers;
  std::string letters;
};

TEST_F(RackLine, ALetterIsRepeatedUntilTheRackAgreesOrTheOperatorCancels) {
  answers['D'] = "K0        ";
  EXPECT_EQ(disablerack(), 0);
  confirmations = 2;
  EXPECT_EQ(enablerack(), kErrRackCancelled);
  EXPECT_EQ(letters, "D\rD\rD\r");
}

TEST_F(RackLine, TheRackIsResetAndItsProbeChosenByWhatIsOnTheHead) {
  ToolData.configured = kRackSlide;
  EXPECT_EQ(rackinit(), 0);
  ToolData.tool_names[0] = "SHORT", ToolData.slot_of_tool = 1;
  answers['S'] = "Y4        ";
  EXPECT_EQ(extendrack(), 0);
  EXPECT_EQ(letters, "D\rI\rS\rK\r");
}

}  // namespace
}  // namespace qt7
