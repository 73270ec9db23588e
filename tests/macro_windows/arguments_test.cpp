// The argument screen and the palettes, at a desk.
#include "qt7/foundation/errors.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/screens/arguments/argument_screen.h"
#include "qt7/screens/arguments/palette.h"
#include "qt7/screens/arguments/text_rules.h"
#include "qt7/screens/macro/name_list_view.h"
#include "tests/macro_windows/learn_window.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;
using testing::Not;

class ArgumentScreen : public AllLearnScreens {
 protected:
  static bool is_up() { return IsPopup(part("arg_SHELL")); }
  static void open(const std::string& command, const std::string& option) {
    const int number = db_majorid(command);
    ASSERT_EQ(open_arguments(number, db_minorid(number, option), "manage"), 1);
  }
  static void type(int field, const std::string& text) {
    text_set(part("fdkeybd-" + std::to_string(field)), text);
  }
  static std::string prompt(int place) {
    return label_text(part("fdprompt-" + std::to_string(place)));
  }
  static std::vector<const CatalogueOption*> all_options() {
    std::vector<const CatalogueOption*> options;
    for (int number = 0; db_Cmd(number); ++number)
      for (const CatalogueOption& option : db_Cmd(number)->options) options.push_back(&option);
    return options;
  }
};

// What must be typed is missed, but nothing that the screen proposes is wrong.
TEST_F(ArgumentScreen, EveryOptionOpensWithGoodDefaultsAndHasItsHelp) {
  std::vector<HelpTopicEntry> topics;
  ASSERT_EQ(get_topic_list("HELP.IDX", topics), 0);
  for (const CatalogueOption* option : all_options()) {
    SCOPED_TRACE(db_llf(option->command, option->option));
    const std::string key = str_cmd_opt(option->command, option->option);
    EXPECT_EQ(std::ranges::count(topics, key, &HelpTopicEntry::key), 1) << key;
    if (!(option->flags[3] & kInPalette)) continue;
    ASSERT_EQ(open_arguments(option->command, option->option, "manage"), 1);
    const int result =
        do_pcd(*D1, {ValuesFrom::kFields}, Interpret::kCheckWithGaps, D1->major, D1->minor);
    for (int i = 0; i < D1->nargs; ++i)
      if (!varlate_get(*D1, i).empty() && varlate_get(*D1, i) != "??") {
        EXPECT_EQ(D1->ArgError[i], 0) << i << ": " << varlate_get(*D1, i);
      }
    if (D1->type & kAutomaticElement) {
      EXPECT_TRUE(result == 0 || D1->minor == op::kSheetMetalStud)
          << result;  // no height is guessed
    }
  }
  give_up_command();
  EXPECT_EQ(open_arguments(cmd::kGeom, 4711, "manage"), kErrOptionNumber);
  EXPECT_FALSE(is_up());
}

TEST_F(ArgumentScreen, ARefusedValueKeepsTheScreenAndAllFieldsScreenshot) {
  open("DEFINE", "POINT");
  type(0, "corner"), type(1, "0,05"), type(2, "nowhere"), type(3, "3");
  press("argOK");
  ASSERT_TRUE(is_up());
  EXPECT_THAT(prompt(1), HasSubstr("no comma"));
  EXPECT_EQ(text_value(part("fdkeybd-2")), "nowhere");
  press("fdprompt-1");
  EXPECT_EQ(prompt(1), "X");
  type(1, "0.05");
  press("argOK");
  EXPECT_EQ(prompt(1), "X");
  EXPECT_NE(prompt(2), "Y");
  press("argERROR");
  EXPECT_EQ(prompt(2), "Y");
  type(2, "");  // emptied, so the wrong text must be gone too
  press("argOK");
  EXPECT_EQ(prompt(2), GetError(kErrAutoArgumentEmpty));
  type(2, "2");
  press("argOK");
  EXPECT_FALSE(is_up());
  EXPECT_THAT(learned(), HasSubstr("\nCORNER=DEFINE/POINT;0.05,2,3\n"));

  open("GEOM", "PLANE");
  picture("arguments-plane");
  open("EXEC", "SUBROUTINE");
  picture("arguments-twenty");
  open("REPORT", "GLOBAL");
  picture("arguments-report");
  open("TEXT", "WRITE");
  picture("arguments-text");
  press("argHELP");
  picture("option-help");
}

TEST_F(ArgumentScreen, ATruePositionProposesNoLength) {
  constexpr int kLength = 5;
  open("TOLERANCE", "TRUE_POS");
  EXPECT_EQ(varlate_get(*D1, kLength), "");
  EXPECT_EQ(varlate_get(*D1, kLength - 1), "NONE");
  give_up_command();
}

TEST_F(ArgumentScreen, AnUntouchedFieldGivesBackItsArgument) {
  const std::string long_word(70, 'w');
  run("?TEXT/WRITE; SCREEN, {\nfirst\n" + long_word +
      " last}\n?REPORT/GLOBAL; SCREEN, , , , 0, , mine");
  ASSERT_THAT(popups, testing::IsEmpty());
  type(0, "printer");
  press("argOK");
  ASSERT_EQ(label_text(part("argLLF")), "REPORT/GLOBAL;");
  type(0, "printer");
  std::string before, after;
  ASSERT_EQ(pcd_llf(*D1, before), 0);
  ASSERT_EQ(pcd_fdget(*D1), 0);
  ASSERT_EQ(pcd_llf(*D1, after), 0);
  EXPECT_EQ(after, before.replace(before.find("SCREEN"), 6, "PRINTER"));
  std::string text;
  pcd written;
  ASSERT_EQ(buf_get_data(written, buf_first()->record), 0);
  ASSERT_EQ(buf_get_text(written, written.argtext, text), 0);
  EXPECT_THAT(text, HasSubstr("first\n" + long_word + " last"));
}

TEST_F(ArgumentScreen, EscapeEndsTheMacroAndTakesBackWhatItLearned) {
  run("P9 = DEFINE/POINT; 1, 2, 3\n@DEFINE/POINT;\nP8 = DEFINE/POINT; 1, 2, 3");
  press("argESC");
  press("msgESC");
  EXPECT_TRUE(is_up());
  press("argESC");
  press("msgOK");
  EXPECT_FALSE(is_up());
  EXPECT_EQ(top_frame(), nullptr);
  EXPECT_THAT(learned(), Not(HasSubstr("DEFINE")));
}

TEST_F(ArgumentScreen, AnArrowListsTheNamesThatFit) {
  define_features();
  open("GEOM", "CIRCLE");
  press("fdrecall-1");
  XmString name = XmStringCreateLocalized(const_cast<char*>("F2"));
  choose("recallLIST", XmListItemPos(part("recallLIST"), name));
  XmStringFree(name);
  EXPECT_EQ(p_ListItemCount(part("recallLIST")), 5);  // with the three standard planes
  press("recallOK");
  EXPECT_EQ(text_value(part("fdkeybd-1")), "F2");

  NameList list;
  EXPECT_EQ(ListKeyRecall(std::string{32, 30}, list), 4);  // planes, points
  EXPECT_EQ(std::tuple(list.kind, list.group_starts[2], list.group_starts[0]), std::tuple(1, 0, 2));
}

TEST_F(ArgumentScreen, APaletteSelectsFirstAndOpensThenScreenshot) {
  const int units = db_majorid("UNITS");
  ASSERT_EQ(pal_activate(units, op::kUnitsInch), 1);
  EXPECT_FALSE(is_up());
  EXPECT_TRUE(XmToggleButtonGetState(part("TOGGLEB_INCH")));
  ASSERT_EQ(pal_activate(units, 0), 1);
  EXPECT_EQ(label_text(part("argLLF")), "UNITS/INCH;");
  ASSERT_EQ(pal_activate(db_majorid("CAD"), 0), 1);
  picture("palettes");
  press("ESC_CAD");
  press("argESC");

  ASSERT_EQ(pal_activate(db_majorid("GOTO"), 0), 1);  // one option needs no palette
  EXPECT_TRUE(is_up());
  int opened = 1, result = 1;
  for (int number = 0; db_Cmd(number) && result == 1; ++number)
    if (number != units && db_minorlist(number, kInPalette).size() > 1)
      opened += (result = pal_activate(number, 0)) == 1;
  EXPECT_EQ(std::pair(opened, result), std::pair(40, kErrTooManyPalettes));
  pal_destroy();
  EXPECT_FALSE(is_up());
}

TEST(TextRules, WrapWordsAndCopyExtensions) {
  EXPECT_EQ(TruncateText("aaa bbb ccc ddd", 8), "aaa bbb \nccc ddd");
  EXPECT_EQ(TruncateText("aaa\nbbbb ccccccccccc d", 8), "aaa\nbbbb \nccccccccd");
  EXPECT_EQ(ext_cpy("PART.DAT", "X.TXT"), "PART.TXT");
  EXPECT_EQ(ext_cpy("PART", "X.TXT"), "PART.TXT");
  EXPECT_EQ(ext_cpy("PART.DAT", "X"), "PART");
}

TEST_F(ArgumentScreen, TheLastLinesErrorGoesWhileTheNextCommandAsks) {
  keyboard_switch(true);
  EXPECT_EQ(key_in("NOSUCH/THING;"), GetError(kErrNoCommand));
  const std::string status = key_in("DEFINE/POINT; 1, 2");
  EXPECT_TRUE(is_up());
  EXPECT_THAT(status, Not(testing::ContainsRegex("[A-Za-z]")));
}

}  // namespace
}  // namespace qt7::test
