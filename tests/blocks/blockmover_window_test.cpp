// blockmover as its operator uses it.
#include <gmock/gmock.h>

#include <csignal>

#include "sim/operator/hands.h"
#include "sim/operator/virtual_display.h"
#include "tests/support/pictures.h"
#include "tests/support/vocabulary.h"
#include "tests/system/running_system.h"

namespace qt7::test {
namespace {

const std::string kP = "/u/qt7/part/P/program/llf", kQ = "/u/qt7/part/Q/program/llf";

class Blockmover : public RunningSystem {
 protected:
  Blockmover() {
    copy_vocabulary(tree);
    copy_settings(tree);
  }

  bool comes(const char* name, bool seen = true) {
    return wait_for([&] { return hands.sees(name) == seen; });
  }
  // A press that comes while the program is busy doesn't count, so it is repeated.
  bool press_until(const char* button, const char* part, bool seen = true) {
    return wait_for([&] {
      if (hands.sees(part) != seen && hands.press(button))
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
      return hands.sees(part) == seen;
    });
  }
  bool answer(const char* button) {
    return comes("msgeOK") && press_until(button, "msgeOK", false);
  }
  // Each of these puts the text of the block away.
  bool command(const char* button) {
    return press_until("bICON2", "bEDITA") && hands.press(button) && comes("bEDITA", false);
  }

  sim::VirtualDisplay display;
  sim::Hands hands;
};

TEST_F(Blockmover, ABlockGoesFromOnePartToAnotherScreenshot) {
  const std::string circle = "! the bore\nBORE = GEOM/CIRCLE;\nMANUAL/HITS; 4\nDONE/;\n";
  const std::string q = "A=1\nTOP = GEOM/PLANE;\nDONE/;\n" + circle;
  tree.write(kP, "NOSUCH/THING;1\nB=2\r\n");
  tree.write(kQ, q);
  const auto written = last_write_time(tree(kQ));
  const int editor = start("blockmover", {"Q"});
  ASSERT_TRUE(comes("bYANK") && press_until("bICON2", "bEDITA"));
  picture("blockmover");
  ASSERT_TRUE(command("bYANK") && press_until("bOPEN", "partLIST"));
  picture("blockmover-parts");
  hands.strike_key("partLIST", "Down");
  ASSERT_TRUE(press_until("partOK", "msgeOK"));
  picture("blockmover-bad-line");
  ASSERT_TRUE(answer("msgeOK") && command("bPAST") && command("bTRASH"));
  picture("blockmover-cut-buffer");
  ASSERT_TRUE(command("bOK"));  // shows P again, and writes nothing
  EXPECT_EQ(tree.read(kP), "NOSUCH/THING;1\nB=2\r\n");
  ASSERT_TRUE(press_until("bESC", "msgeOK") && answer("msgeOK"));  // not while parts are open

  ASSERT_TRUE(press_until("bOK", "msgeOK"));
  picture("blockmover-save");
  ASSERT_TRUE(answer("msgeOK") && command("bOK"));
  ASSERT_TRUE(press_until("bESC", "msgeOK") && answer("msgeOK"));
  EXPECT_TRUE(wait_for([&] { return ended(editor); }));
  EXPECT_EQ(tree.read(kP), "NOSUCH/THING;1\nB=2\r\n" + circle);
  EXPECT_EQ(last_write_time(tree(kQ)), written);
}

TEST_F(Blockmover, ASignalAsksBeforeChangesAreLost) {
  tree.write(kP, std::string("! a\0b \xfc\nA=1\nB=2\n", 16));
  tree.write("/u/tmp/ZBLOCK", "");
  const int editor = start("blockmover", {"P"});
  ASSERT_TRUE(comes("bCUT") && command("bCUT") && press_until("bICON2", "bEDITA"));
  ASSERT_TRUE(hands.strike_key("bEDITA", "exclam") && hands.press("bEDITASAVE"));
  ASSERT_TRUE(comes("bEDITA", false));
  kill(editor, SIGTERM);
  ASSERT_TRUE(answer("msgeOK"));
  EXPECT_TRUE(wait_for([&] { return ended(editor); }));
  EXPECT_EQ(tree.read(kP), "!! a b \xfc\nA=1\n");
}

TEST_F(Blockmover, AMissingPartEndsItAfterAMessage) {
  const int editor = start("blockmover", {"NONE"});
  ASSERT_TRUE(answer("msgeOK"));
  EXPECT_TRUE(wait_for([&] { return ended(editor); }));
  EXPECT_FALSE(tree.exists("/u/qt7/part/NONE"));
}

}  // namespace
}  // namespace qt7::test
