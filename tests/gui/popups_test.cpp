// Popups, help and pictures on a real display: buttons are pressed while the question waits.
#include <gtest/gtest.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/gui/frame/macro_button.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/boxes.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "tests/support/pictures.h"
#include "tests/support/test_windows.h"

#include <X11/IntrinsicP.h>
#include <Xm/XmAll.h>

#include "tests/support/fakes.h"

namespace qt7 {
namespace {

Widget find(const char* name) {
  for (Cardinal i = 0; i < toolkit().toplevel->core.num_popups; ++i)
    if (Widget found = XtNameToWidget(toolkit().toplevel->core.popup_list[i],
                                      (std::string("*") + name).c_str()))
      return found;
  return nullptr;
}

// The toolkit starts once in a process.
class Window : public testing::Test {
 public:
  static void SetUpTestSuite() {
    test::start_toolkit();
    msge_create(), msg_create(), Prte_create(), Pause_create(), help_create("HELP.IDX");
    UID_resolve();
    fakes().ServeDisplay = serve_display;
  }
  void TearDown() override {
    fakes().ServeIdleTurn = [](bool) {};
  }

  // On idle turns of the waiting question, one after the other.
  void press(std::vector<std::string> buttons) {
    fakes().ServeIdleTurn = [buttons, next = std::size_t{0}](bool) mutable {
      if (next == buttons.size()) return;
      Widget button = find(buttons[next++].c_str());
      ASSERT_TRUE(button) << buttons[next - 1];
      ASSERT_TRUE(XtIsManaged(button)) << buttons[next - 1];
      XtCallCallbacks(button, const_cast<char*>(XmNactivateCallback), nullptr);
    };
  }
};

TEST_F(Window, EachButtonGivesItsAnswer) {
  struct Case {
    const char* button;
    std::function<int()> ask;
    int answer;
  };
  const auto idod = [] { return PromptIDOD("INSIDE/OUTSIDE", "Which one"); };
  const auto direction = [] { return PromptChangeDirectionVector("Direction"); };
  const auto state = [] { return statemsg_entry("MOVE", "Now\nor later", {}, 3); };
  const Case cases[] = {{"msgeOK", [] { return MsgeConfirm("", "Go on"); }, 1},
                        {"msgeESC", [] { return MsgeConfirm("", "Go on"); }, 0},
                        {"msgeAUX", direction, 1},
                        {"msgeESC", direction, -197},
                        {"msgeOK", direction, 0},
                        {"msgAUX", idod, 1},
                        {"msgBUX", idod, 0},
                        {"msgOK", idod, 2},
                        {"msgESC", idod, -197},
                        {"msgAUX", state, 'A'},
                        {"prterrOK", [] { return PrteAskOk("", "Replace the file?"); }, 1},
                        {"prterrESC", [] { return PrteAskOk("", "Replace the file?"); }, 0},
                        {"PauseOK", [] { return msgb_Pause("Turn the part"); }, 'O'}};
  for (const Case& c : cases) {
    press({c.button});
    EXPECT_EQ(c.ask(), c.answer) << c.button;
    Pause_popdown("");
  }
}

TEST_F(Window, AQuestionWhoseWindowAnotherTakesEndsWithoutAnAnswer) {
  int turns = 0, second = 0;
  fakes().ServeIdleTurn = [&](bool) {
    if (++turns == 1) second = msge_esc_ok("", "Second");
    if (turns == 2) offer_to_popup(10, msge_counter);
  };
  EXPECT_EQ(msge_esc_ok("", "First"), kErrAborted);
  EXPECT_EQ(second, kAnswerOk);
  EXPECT_FALSE(msge_is());

  int later = 0;
  fakes().ServeIdleTurn = [&](bool) { msge_ok("", "Later", [&](int letter) { later = letter; }); };
  EXPECT_EQ(msge_esc_ok("", "First"), kErrAborted);
  EXPECT_TRUE(msge_is());  // the later question still wants its answer
  offer_to_popup(10, msge_counter);
  EXPECT_EQ(later, kAnswerOk);
}

TEST_F(Window, TheJogBoxClosesHelpBeforeItAnswersTheQuestionBelow) {
  int answer = 0;
  msge_ok("", "Is the part clean?", [&](int letter) { answer = letter; });
  help_entry("MSG");
  offer_to_popup(10, msge_counter);
  EXPECT_EQ(answer, 0);
  EXPECT_FALSE(WindowIsViewable(find("helpOK")));
  offer_to_popup(10, msge_counter);
  EXPECT_EQ(answer, kAnswerOk);
}

TEST_F(Window, CloseRequestsOfTheWindowManagerAreRefused) {
  msge_ok("", "Text", [](int) {});
  Widget popup = XtParent(XtParent(find("msgeCMDS")));
  XEvent close = {};
  close.xclient.type = ClientMessage;
  close.xclient.window = XtWindow(popup);
  close.xclient.message_type = XInternAtom(toolkit().display, "WM_PROTOCOLS", False);
  close.xclient.format = 32;
  close.xclient.data.l[0] =
      static_cast<long>(XInternAtom(toolkit().display, "WM_DELETE_WINDOW", False));
  testing::internal::CaptureStdout();
  close.xclient.display = toolkit().display;
  XtDispatchEvent(&close);
  EXPECT_NE(testing::internal::GetCapturedStdout().find("original QT7 button instead"),
            std::string::npos);
  EXPECT_TRUE(msge_is());
  msge_popdown();
}

TEST_F(Window, LongLinesBreakAtBlanksAndStrokes) {
  const auto wrap_lines = [font = window_font(kFixed14)](const char* text, int columns) {
    return wrap_to_width(text, font, columns * text_width(font, "0"));
  };
  EXPECT_EQ(wrap_lines("one two three", 7), "one two\nthree");
  EXPECT_EQ(wrap_lines("one\n\ntwo\n", 7), "one\n\ntwo");
  EXPECT_EQ(wrap_lines("/a/long/path", 5), "/a/\nlong/\npath");
  EXPECT_EQ(wrap_lines("      x234567", 7), "      x\n234567");
  EXPECT_EQ(wrap_lines("exactly\nseven..", 7), "exactly\nseven..");
}

TEST_F(Window, ALongMessageIsShownWhole) {
  std::string text = "FIRST";
  for (const int words : {3, 40, 200}) {
    for (int i = 0; i < words; ++i) text += " WIDE words";
    msge_ok("", text + " LAST", [](int) {});
    XSync(toolkit().display, False);
    FlushAllEvents();
    XmString shown = nullptr;
    XmRenderTable font = nullptr;
    Widget label = find("msgeMSG");
    XtVaGetValues(label, XmNlabelString, &shown, XmNrenderTable, &font, nullptr);
    EXPECT_LE(XmStringWidth(font, shown), label->core.width) << words;
    EXPECT_LE(XmStringHeight(font, shown), label->core.height) << words;
    XmStringFree(shown);
    const Widget shell = XtParent(find("msge_form"));
    EXPECT_LE(shell->core.y + shell->core.height, 600) << words;
    msge_popdown();
  }
}

TEST_F(Window, ScreenshotsOfTheOtherPopups) {
  const auto answered = [](const char* name, const char* button) {
    return [=](bool) {
      test::picture(name, FlushAllEvents);
      XtCallCallbacks(find(button), const_cast<char*>(XmNactivateCallback), nullptr);
    };
  };
  fakes().ServeIdleTurn = answered("qualified_tip", "msgAUX");
  EXPECT_EQ(qualmsg_entry("TIP1", "Diameter:       5.9987\nForm error:     0.0012"), kAnswerAux);
  fakes().ServeIdleTurn = answered("inside_outside", "msgOK");
  EXPECT_EQ(PromptIDOD("INSIDE/OUTSIDE", "Which one"), 2);
  SelectionBox box("Choice");
  box.items = {
      {"Which tip?", 0, kWhite, kBlue}, {"Small", 4, kBlack, kGray}, {"WIDE", 8, kBlack, kGray}};
  box.commands.items = {{"ESC", 1, 64}, {"OK", -1, 1}};
  fakes().ServeIdleTurn = answered("choice", "OK");
  EXPECT_EQ(box.popup("Message"), 4 | 1);
}

TEST_F(Window, HelpLeavesTheQuestionOpen) {
  press({"prterrHELP", "helpOK", "prterrOK"});
  EXPECT_EQ(Prte_ok("SERVO", "The drives are off"), 'O');
}

TEST_F(Window, PrintKeyTakesTheAuxiliaryAnswerWhereThereIsOne) {
  int answer = 0;
  const auto keep = [&answer](int letter) { answer = letter; };
  EXPECT_EQ(msge_ok("", "Text", keep), 0);
  EXPECT_TRUE(msge_is());
  EXPECT_EQ(offer_to_popup(65542, msge_counter), 0);
  EXPECT_EQ(offer_to_popup(6, msge_counter), 1);
  EXPECT_EQ(answer, 'O');
  EXPECT_FALSE(msge_is());
  msge_esc_aux_ok("", "Text", kEscFace, kResetFace, kOkFace, keep);
  offer_to_popup(6, msge_counter);
  EXPECT_EQ(answer, 'A');
  offer_to_popup(10, msge_counter);  // nothing is asked any more
  EXPECT_EQ(answer, 'A');
}

TEST_F(Window, UnknownTopicShowsTheFirstOne) {
  const auto shown = [](const char* topic) {
    help_entry(topic);
    const std::string text = text_value(find("helpTEXT"));
    HelpCmds(nullptr, const_cast<char*>("O"), nullptr);
    return text;
  };
  const std::string first = shown("nosuch");
  EXPECT_TRUE(first.starts_with("The program measures parts")) << first;
  EXPECT_TRUE(shown("xpause").starts_with("The part program waits"));
}

TEST_F(Window, LockedPicturesOutliveAnyNumberOfOthers) {
  const Pixmap kept = CachCodePixmapFGBGpixel("OK", kIconStandard, 1, 2);
  ASSERT_NE(kept, 0u);
  EXPECT_NE(CachCodePixmapFGBGpixel("OK", kIconFree, 2, 1), kept);
  for (Pixel color = 10; color < 900; ++color)
    ASSERT_NE(CachCodePixmapFGBGpixel("ESC", kIconButton, color, 1), 0u);
  EXPECT_EQ(CachCodePixmapFGBGpixel("OK", kIconFree, 1, 2), kept);
  EXPECT_EQ(CachCodePixmapFGBGpixel("nosuch", kIconFree, 1, 2), 0u);
  CachCodePixmapUnlock(kIconButton);
}

TEST_F(Window, ADamagedPictureIsNone) {
  for (const char* size : {"0", "-5", "16"}) {  // the last one has fewer points than it says
    test::windows_tree().write("/u/qt7/usr_data/icon/BAD.ICN",
                               std::string("#define b_width ") + size + "\n#define b_height " +
                                   size + "\nstatic char b_bits[] = {\n0x00};");
    int width, height;
    EXPECT_EQ(GetPixmap("BAD.ICN", 0, 1, width, height), 0u) << size;
  }
}

TEST_F(Window, FirstChoiceEndsABoxWithoutAnswers) {
  SelectionBox box("Choice");
  box.items = {{"Tip", 0}, {"Small", 4}, {"", 0}, {"Large", 8}};
  press({"Large"});
  EXPECT_EQ(box.popup("Message"), 8);

  MessageBox message("Question");
  message.message.text = "One line\nand another";
  message.commands.items = {{"ESC", 1, -197}, {"OK", -1, 1}};
  press({"OK"});
  EXPECT_EQ(message.popup("Message"), 1);
}

TEST_F(Window, TextOfAMacroButtonSaysWhatItIs) {
  MacroButton button("Tip");
  EXPECT_EQ(button.set("FALSE"), 0);
  EXPECT_FALSE(button.enabled());
  button.set("12");
  EXPECT_TRUE(button.enabled());
  button.set("0");
  EXPECT_FALSE(button.enabled());
  button.set("MEAS_TIP.MAC");
  EXPECT_EQ(button.macro(), "MEAS_TIP.MAC");
  button.set("ABC");
  EXPECT_EQ(button.macro(), "ABC");
  ButtonGroup group;
  button.attach(find("msgeOK"), group, 1);
  EXPECT_EQ(button.set("NOSUCH.ICN"), -274);
  EXPECT_EQ(button.set("RESET.ICN"), 0);
}

}  // namespace
}  // namespace qt7
