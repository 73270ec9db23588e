// The measuring program as its operator sees it, and as real clicks and keys reach it.
#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "tests/support/pictures.h"
#include "tests/system/operator_at_window.h"
#include "tests/system/pressing.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

constexpr int kWithoutController = 2;
constexpr const char* kPlate = "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  10  25\n";

class OperatorsView : public OperatorAtWindow {
 protected:
  // Through the display's own pointer and keyboard.
  static void really(const std::string& words) {
    ASSERT_EQ(std::system(("LC_ALL=C.UTF-8 xdotool " + words).c_str()), 0);
  }
  // The operator has read the screen.
  static void take_time() { std::this_thread::sleep_for(std::chrono::milliseconds(900)); }
  // A press that comes while the window is still busy with the popup is refused.
  void close(const char* button) {
    hands.press(button);
    EXPECT_TRUE(wait_for([&] { return !hands.sees(button); }));
    take_time();
  }
  std::string shown(const char* screen, const char* name) {
    const std::string text = question(screen);
    picture(name);
    return text;
  }
};

TEST_F(OperatorsView, ScreenshotsOfARunAtTheMachine) {
  start_machine(kPlate, "touch 5: miss");
  start_window(0);
  picture("idle");
  execute(
      "FILE/WRITE; SCREEN, \"Bearing plate, hole \xd8 20 +21 \xb5m\\n\"\n"
      "MOVE/CONFIRM; , ALWAYS\nMOVE/PROBE; 50, 40, 20\nMOVE/CONFIRM; , NEVER\n"
      "HOLE = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\nDONE/;\n"
      "REPORT/FEATURE; HOLE, XYD\n"
      "BYHAND = GEOM/CIRCLE; XY_PLANE\nMANUAL/HITS; 4\n");
  EXPECT_THAT(shown("PauseScreen", "move_question"),
              testing::AllOf(HasSubstr("machine moves"), HasSubstr("To refuse")));
  hands.press("xpauseOK");
  shown("PPVScreen", "preview");
  press_until_seen(hands, "xHISTORY", "xhistOK");
  picture("history");
  close("xhistOK");
  hands.press("xresOK");
  shown("MeasureScreen", "measure-in-a-run");
  press_until_seen(hands, "xmeasHELP", "helpOK");
  picture("help");
  close("helpOK");
  hands.press("xUSERABORT");
  EXPECT_EQ(next_state(), kHasPaused);
  shown("Pause_manage", "paused");
  hands.press("PauseESC");
  expect_to_stop_with(kErrAborted);

  execute("HOLE = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\nDONE/;\n");
  EXPECT_EQ(next_state(), kErrServo);
  shown("ErrorRecScreen", "machine_error");
}

TEST_F(OperatorsView, ScreenshotsOfQuestionsAndErrors) {
  start_window(kWithoutController);
  execute(
      "PROGRAM/PAUSE; \"DO NOT TOUCH THE PROBE. Lay the plate on its three supports with the "
      "large hole to the left, push it against both stops and close the clamps by hand.\"\n"
      "N = TEXT/PROMPT;{\nHow many holes has the plate?\n}\nV1=NOSUCH+1\n");
  shown("PauseScreen", "pause");
  hands.press("xpauseOK");
  question("PromptScreenReply");
  hands.type("xpromptREPLY", "-");
  shown("PromptScreenReply", "prompt");
  hands.type("xpromptREPLY", std::string(30, '1'));
  EXPECT_THAT(shown("Prte_manage", "question"), HasSubstr("Too long"));
  hands.press("prterrOK");
  question("PromptScreenReply");
  hands.type("xpromptREPLY", "4");
  EXPECT_EQ(next_state(), kErrNoFeature);
  shown("ErrorRecScreen", "recovery");
  hands.press("xerrRESTART");
  shown("msge_manage", "message");
  close("msgeESC");
  hands.press("xerrJUMP2LINE");
  EXPECT_EQ(next_state(), kHasContinued);
  shown("jump2line_entry", "jump");
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);

  execute("STEP/STATE; ON\nMACRO/START;\nV1=1\nMACRO/END;\n");
  answer("xstep_up", "xstepCONTROL_Continue");
  shown("x_delay", "delay");
}

TEST_F(OperatorsView, ScreenshotOfTheEditorWhichKeepsLatin1) {
  unsetenv("EDITOR"), unsetenv("XXTERM");
  start_window(kWithoutController);
  execute("V1=NOSUCH+1 \nFILE/WRITE; SCREEN, \"\xd8 20\"\n");
  EXPECT_EQ(next_state(), kErrNoFeature);
  answer("ErrorRecScreen", "xerrEDIT");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_TRUE(wait_for([&] { return hands.sees(tree(kText).c_str()); }));
  take_time();
  really("mousemove 300 300 type '! changed'");
  really("key Return");
  picture("editor");
  really("key ctrl+s ctrl+x");
  EXPECT_EQ(next_state(), kErrProgramChanged);
  EXPECT_THAT(tree.read(kText), testing::AllOf(HasSubstr("changed"), HasSubstr("\"\xd8 20\"")));
}

TEST_F(OperatorsView, OneClickOrKeyAnswersOneQuestion) {
  start_window(kWithoutController);
  execute(
      "LOOP/START; 4\nPROGRAM/PAUSE; \"Is the way free\"\nFILE/WRITE; SCREEN, \".\"\nLOOP/END;\n");
  // The pointer stands on the tick, and the tick has the focus.
  std::string answered;
  question("PauseScreen");
  take_time();
  for (const char* presses : {"click --repeat 2 --delay 150 1", "key --delay 150 Return Return",
                              "keydown Return sleep 1.2 keyup Return"}) {
    really(presses);
    question("PauseScreen");
    take_time();
    ASSERT_FALSE(asks_again()) << presses;
    ASSERT_EQ(written, answered += '.') << presses;
  }
  really("click 1");
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(OperatorsView, ReturnClosesHistoryAndHelpAndLeavesTheQuestionBelow) {
  start_window(kWithoutController);
  execute("V1=1\nPROGRAM/PAUSE; \"Is the way free\"\n");
  question("PauseScreen");
  for (const auto& [opens, tick] : {std::pair{"xHISTORY", "xhistOK"}, {"xpauseHELP", "helpOK"}}) {
    press_until_seen(hands, opens, tick);
    take_time();
    really("key --delay 150 Return Return");
    EXPECT_TRUE(wait_for([&] { return !hands.sees(tick); })) << tick;
    take_time();
    ASSERT_TRUE(hands.sees("xpauseOK")) << tick;
  }
  really("key Return");
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(OperatorsView, ReturnAfterAnErrorNeitherRestartsNorEndsTheRun) {
  start_window(kWithoutController);
  execute("V1=NOSUCH+1\n");
  EXPECT_EQ(next_state(), kErrNoFeature);
  question("ErrorRecScreen");
  take_time();
  really("key Return");
  question("jump2line_entry");
}

TEST_F(OperatorsView, ATextThatIsTooLongIsAskedForAgain) {
  start_window(kWithoutController);
  execute("T = TEXT/STRING;{\nName?\n}\nFILE/WRITE; SCREEN, \"<%s>\", T\n");
  question("PromptScreenReply");
  hands.type("xpromptREPLY", std::string(101, 'a'));
  answer("Prte_manage", "prterrOK");
  question("PromptScreenReply");
  hands.type("xpromptREPLY", std::string(100, 'a'));
  await_text("<" + std::string(100, 'a') + ">");
}

TEST_F(OperatorsView, LettersOfLatin1CanBeTypedAndAQuoteIsRefused) {
  ASSERT_EQ(std::system("setxkbmap no"), 0);  // a keyboard that has these letters
  start_window(kWithoutController);
  execute("T = TEXT/STRING;{\nName?\n}\nFILE/WRITE; SCREEN, \"<%s>\", T\n");
  question("PromptScreenReply");
  take_time();
  really("type '2\" bore'");
  really("key Return");
  question("PromptScreenReply");
  take_time();
  really("key ctrl+slash BackSpace type '\u00d8 5 \u00b5m'");
  really("key Return");
  await_text("<\xd8 5 \xb5m>");
}

TEST_F(OperatorsView, APopupThatComesOverAToolTipTakesAllInput) {
  start_window(kWithoutController);
  execute("PROGRAM/PAUSE; \"Turn the part\"\n");
  question("PauseScreen");
  really("mousemove 25 25 sleep 1.5 click 1");  // the logo
  question("msge_manage");
  take_time();
  hands.press("xpauseOK");
  close("msgeOK");
  EXPECT_FALSE(asks_again());
  EXPECT_TRUE(hands.sees("xpauseOK"));
  really("key Return");
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(OperatorsView, HelpThatIsOpenMakesRoomForAQuestion) {
  start_window(kWithoutController);
  press_until_seen(hands, "mainHELP", "helpOK");
  execute("PROGRAM/PAUSE; \"Turn the part\"\n");
  question("PauseScreen");
  EXPECT_FALSE(hands.sees("helpOK"));
}

}  // namespace
}  // namespace qt7::test
