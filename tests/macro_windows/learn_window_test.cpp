// Macros with their screens: input, pages, menus and keyboard, and all that is shipped for them.
#include "tests/macro_windows/learn_window.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/popups/select_menu.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/link/controller.h"
#include "qt7/screens/common/state_confirmation.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/tolerance.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

void controller_says(int event) {
  CounterLevel level = top_counter();
  level.handler(event, level);
}

// The link stores it before it tells of it.
void touch(const Vec3& place, const Vec3& direction) {
  SetPoint hit;
  place.copy_to(hit.xyz), direction.copy_to(hit.ijk);
  EXPECT_EQ(PutPoint(hit), 0);
}

std::string selected(Widget list) {
  std::string name;
  ListGetItem(
      list, "single", [&](const char*, std::string_view text) { name = text; }, nullptr);
  return name;
}

TEST_F(LearnWindow, FieldsOptionsAndHitsScreenshot) {
  define_features();
  run("#INPUT \"All kinds of field\"\n#KEYIN %A , \"Typed\"\n#KEYIN %B , \"Quoted\"\n"
      "#KEYRECALL %C , \"Feature\" , ALL\n#SELECT %D , \"Words\" , ONE , TWO , THREE , FOUR\n"
      "#SELECT %E , \"Pictures\" , %ICON(OK) , %ICON(ESC)\n"
      "#GETCOUNTER %X , \"Position\" , %Y , Y , %Z , Z , %I , \"Direction\"\n#ENDINPUT\n"
      "#INPUTERROR %A = %NULL , \"Type something first\"\n"
      "#GLOBAL %R , X\n#SET %R , %A + %B + %C + %D + %E + %Y\n#INPUT\n#ENDINPUT");
  touch({1, 2.5, 3}, {0, 0, -1});
  controller_says(kNewHit);
  press("aOK");
  EXPECT_EQ(label_text(part("aERROR")), "Type something first");
  text_set(part("aKEYIN-0"), " abc ");
  text_set(part("aKEYIN-1"), "\"abc\"");
  picture("input");
  press("aSELECT-0-3");
  EXPECT_FALSE(shown("aERROR"));
  press("aKEYRECALL-0");
  XmListSelectItem(part("recallLIST"), xms_OneString("P2"), True);
  EXPECT_THAT(label_text(part("recallDATA")), HasSubstr("6.0"));
  picture("recall");
  press("recallOK");

  // A double click and the jog box's DONE resume the macro once.
  click(part("aOK")), click(part("aOK")), controller_says(kDoneButton);
  go_on();
  EXPECT_THAT(vartab_map("%R"), testing::StartsWith("ABC\"abc\"P2FOUROK2.50"));
  EXPECT_TRUE(asks());
  press("aOK");
  EXPECT_EQ(Wt_num() + counter_level() + IsWaitOn(), 0);
  EXPECT_THAT(popups, IsEmpty());
}

TEST_F(LearnWindow, ListsScreenshot) {
  define_features();
  run("#INPUT \"Two features\"\n#LINK %B\n#KEYIN %B , \"Follows the list\"\n"
      "#MULTI %A , \"A point\" , POINT , %B , \"A plane\" , PLANE\n#ENDINPUT\n"
      "#INPUT \"Several\"\n#RECALLMANY \"Points\" , POINT\n#ENDINPUT\n#SET %M , %RECALL_MANY\n"
      "#INPUT \"A text\"\n#DISPLAY %M , %READ(%LLF)\n#ENDINPUT");
  EXPECT_EQ(vartab_map("%A"), selected(part("aRECALL")));
  press("aMULTI-1");
  choose("aRECALL", 2);
  EXPECT_THAT(vartab_map("%B"), AllOf(testing::StartsWith("F"), selected(part("aRECALL"))));
  EXPECT_EQ(text_value(part("aKEYIN-0")), vartab_map("%B"));
  picture("input-multi");
  press("aOK");
  choose("aMULTIPLE", 1), choose("aMULTIPLE", 2);
  picture("input-many");
  press("aOK");
  EXPECT_THAT(vartab_map("%M"), testing::AnyOf("P1,P2", "P2,P1"));
  EXPECT_THAT(text_value(part("aDISPLAY")), HasSubstr("DEFINE/PLANE"));
  picture("input-display");
}

TEST_F(LearnWindow, ALongFileIsShownTenRowsAtATimeScreenshot) {
  const auto rows = [](int first, int last) {
    std::string text;
    for (int i = first; i <= last; ++i) text += "line " + std::to_string(i) + "\n";
    return text;
  };
  const auto scroll_to = [](int row) {
    XmScrollBarSetValues(part("aDISPLAYBAR"), row, 0, 0, 0, True);
    return text_value(part("aDISPLAY")) + "\n";
  };
  write("LONG.TXT", std::string(300, 'X') + "\r\n" + rows(2, 4999) + "line 5000");
  run("#INPUT\n#DISPLAY P , %READ(\"/u/qt7/usr_data/macro/english/LONG.TXT\")\n#ENDINPUT\n"
      "#INPUT\n#DISPLAY P , \"" +
      std::string(50, 'a') +
      " second row\"\n#ENDINPUT\n"
      "#INPUT\n#DISPLAY P , %READ(NOSUCH)\n#ENDINPUT");
  EXPECT_EQ(text_value(part("aDISPLAY")) + "\n", std::string(55, 'X') + "\n" + rows(2, 10));
  picture("input-long-file");
  short rows_with_room = 0;
  XtVaGetValues(part("aDISPLAY"), XmNrows, &rows_with_room, nullptr);
  EXPECT_GE(rows_with_room, 10);
  EXPECT_EQ(scroll_to(2), rows(2, 11));
  EXPECT_EQ(scroll_to(4991), rows(4991, 5000));
  press("aOK");
  EXPECT_EQ(text_value(part("aDISPLAY")), std::string(50, 'a') + "\nsecond row");
  press("aOK");
  EXPECT_THAT(text_value(part("aDISPLAY")), HasSubstr("NOSUCH"));
}

TEST_F(LearnWindow, ALongErrorIsReadToItsEndBeforeItGoes) {
  run("#INPUT\n#KEYIN %A , P\n#ENDINPUT");
  MI.error = "1\n2\n3\n4\n5\n6\n7\nthe end";
  inputscreen_link();
  go_on();
  std::string read;
  for (int page = 0; page < 10 && shown("aERROR"); ++page) {
    read += label_text(part("aERROR"));
    XEvent down = {};
    down.type = ButtonPress;
    down.xbutton.display = toolkit().display;
    down.xbutton.window = XtWindow(part("aERROR"));
    down.xbutton.button = Button3;  // turns the page as any does, and arms nothing
    XtDispatchEventToWidget(part("aERROR"), &down);
    press("aERROR");
  }
  EXPECT_THAT(read, AllOf(testing::StartsWith("12"), HasSubstr("the end")));
  EXPECT_FALSE(shown("aERROR"));
}

TEST_F(LearnWindow, AskingLeavesNoCallbacksOnTheFields) {
  const auto callbacks_after = [](int questions) {
    while (questions--) run("#SET %A , X\n#INPUT\n#KEYIN %A , P\n#ENDINPUT"), press("aOK");
    XtCallbackList list = nullptr;
    XtVaGetValues(part("aKEYIN-0"), XmNdestroyCallback, &list, nullptr);
    int count = 0;
    while (list[count].callback) ++count;
    return count;
  };
  const int early = callbacks_after(3);
  EXPECT_EQ(callbacks_after(10), early);
}

TEST_F(LearnWindow, AFieldMovesToWhereTheNextQuestionHasIt) {
  run("#INPUT\n#KEYIN %A , P\n#ENDINPUT\n"
      "#INPUT\n#SELECT %B , W , ONE , TWO\n#KEYIN %A , P\n#ENDINPUT");
  press("aOK");
  EXPECT_GT(top_of("aKEYIN-0"), top_of("aSELECT-0-0"));
}

TEST_F(LearnWindow, SixteenEntriesScrollScreenshot) {
  std::string text = "#INPUT \"Many\"\n";
  for (int i = 0; i < 16; ++i) text += "#KEYIN %A" + std::to_string(i) + " , \"Value\"\n";
  run(text + "#ENDINPUT");
  Position y = 0;
  Dimension height = 0;
  XtVaGetValues(part("input_SHELL"), XmNy, &y, XmNheight, &height, nullptr);
  EXPECT_LE(y + height, HeightOfScreen(XtScreen(toolkit().toplevel)));
  EXPECT_TRUE(shown("aWORKSW.VertScrollBar"));
  picture("input-sixteen");
}

TEST_F(LearnWindow, EachQuestionSaysWhetherHitsAreTaken) {
  run("#INPUT\n#KEYIN %A , P\n#ENDINPUT\n#INPUT\n#GETCOUNTER %X , P\n#ENDINPUT\n#INPUT\n#ENDINPUT");
  for (const int mode : {kMeasuringOff, kMeasuringOn, kMeasuringOff}) {
    EXPECT_EQ(top_counter().mode, mode);
    press("aOK");
  }
  EXPECT_EQ(counter_level(), 0);
}

// By then the counters show where the probe went afterwards, and one word may stand for several.
TEST_F(LearnWindow, EachTouchFillsItsOwnFields) {
  run("RIM = DEFINE/POINT; 0, 0, 0");
  touch({9, 9, 9}, {0, 0, 1});  // of the feature that is being measured
  run("#INPUT\n#GETCOUNTER %X , P , %Y , Y , %Z , Z , %I , D , %J , J , %K , K\n"
      "#GETCOUNTER %U , P , %V , V , %W , W\n#ENDINPUT\n"
      "#GLOBAL %R , X\n#SET %R , %X + \" \" + %I + \" \" + %K + \" \" + %U\n#INPUT\n#ENDINPUT");
  std::fill_n(new_counter(), 6, 7.0);
  touch({1, 2, 3}, {1, 0, 0});
  touch({4, 5, 6}, {0, 0, -1});
  controller_says(kNewHit), controller_says(kNewHit);
  EXPECT_EQ(NumberToBeReadPB(), 1);
  press("aOK");
  EXPECT_EQ(vartab_map("%R"), "1.0000 1.0000 0.0000 4.0000");
  ResetPB();
}

TEST_F(LearnWindow, ARefusedChoiceIsShown) {
  run("#INPUT\n#SELECT %FORM_VALUE , P , 0.05 , MANY\n#ENDINPUT");
  press("aSELECT-0-1");
  EXPECT_TRUE(shown("aERROR"));
  EXPECT_THAT(label_text(part("aERROR")), HasSubstr("MANY"));
}

TEST_F(LearnWindow, CancelAsksAndLearnsNothing) {
  run("A = 1\n#INPUT\n#KEYIN %A , P\n#ENDINPUT");
  press("aESC"), press("msgESC");
  EXPECT_TRUE(asks());
  press("aESC"), press("msgOK");
  EXPECT_FALSE(asks() || top_frame());
  run("#REPEATMACRO\n#SET %INPUT_CONFIRM , FALSE\nA = 1\n#INPUT\n#ENDINPUT");
  press("aESC");
  EXPECT_FALSE(asks() || top_frame());
  EXPECT_THAT(learned(), Not(HasSubstr("A=1")));
  EXPECT_EQ(Wt_num() + counter_level() + IsWaitOn(), 0);

  // What the discarded commands have changed is put back.
  run("A = 1\nREPORT/STD_PLANE; YZ_PLANE\n#INPUT\n#ENDINPUT");
  EXPECT_EQ(Tolerance.stdplane, 1);
  Tolerance.values[0][0] = 20;  // as REPORT/NOMINAL does
  press("aESC"), press("msgAUX");
  EXPECT_EQ(Tolerance.stdplane, 0);
  EXPECT_EQ(Tolerance.values[0][0], 0);
  EXPECT_FALSE(top_frame());
}

TEST_F(LearnWindow, AFeatureOutlivesACancelledOneOfItsName) {
  run("P = DEFINE/POINT; 1, 0, 0");
  const std::string before = learned();
  for (const bool by_the_keyboards_button : {false, true}) {
    run("P = DEFINE/POINT; 2, 0, 0\nQ = DEFINE/POINT; P.X, 0, 0\nP = DEFINE/POINT; 3, 0, 0\n"
        "#INPUT\n#ENDINPUT");
    if (by_the_keyboards_button)
      keyboard_switch(true);
    else
      press("aESC"), press("msgOK");
    EXPECT_FALSE(top_frame());
    FeatureRec feature;
    EXPECT_EQ(FindFeature("P", feature), 0);
    EXPECT_EQ(feature.xyz[0], 1);
    EXPECT_EQ(FindFeature("Q", feature), kErrNoFeature);
  }
  menuab_set(true);
  EXPECT_EQ(learned(), before);
}

// A window manager's frame takes its part of a screen of 600 lines.
TEST_F(LearnWindow, APagesLowestLabelsFitBelowAFrame) {
  Dimension whole = 0;
  XtVaGetValues(toolkit().toplevel, XmNheight, &whole, nullptr);
  XtVaSetValues(toolkit().toplevel, XmNheight, 536, nullptr);
  PageButton page;
  page.name = "ALIGNMENT";
  page1_activate(page);
  const auto number = [this](const char* name, const char* resource) {
    short value = 0;
    XtVaGetValues(part(name), resource, &value, nullptr);
    return value;
  };
  constexpr int kRim = 2;  // without letters
  EXPECT_LT(number("pagePAGE", XmNheight), 460);
  EXPECT_LE(number("pageLABEL11", XmNy) + number("pageLABEL11", XmNheight),
            number("pagePAGE", XmNheight) + kRim);
  XtVaSetValues(toolkit().toplevel, XmNheight, whole, nullptr);
}

TEST_F(LearnWindow, APageOutlivesFailures) {
  write("BAD.MAC", "#REPEATMACRO\n!\n!\n!\n#GOTO NOWHERE\n!\n!\n!\n!\n");
  write("GOOD.MAC", "GOOD = 1");
  write("FIRST.PAG", "BAD.MAC;OK;A;bad\nGOOD.MAC;OK;-B;good\nSECOND;OK;A;more\nNOSUCH.MAC;OK;A\n");
  PageButton first;
  first.name = "FIRST";
  page1_activate(first);
  EXPECT_FALSE(shown("pageICON4") || shown("pageESC"));
  press("pageICON0");
  press("pageICON3");
  for (const char* line : {"C.MAC;OK;1", "C.MAC;NOSUCH;A"}) {
    write("SECOND.PAG", std::string("A.MAC;OK;A\nB.MAC;OK;A\n") + line);
    press("pageICON2");
  }
  EXPECT_THAT(popups,
              ElementsAre(AllOf(HasSubstr("BAD[5]"), HasSubstr("#GOTO NOWHERE"),
                                HasSubstr("no such label")),
                          HasSubstr(": NOSUCH"), HasSubstr("SECOND.PAG[3]"), HasSubstr("icon")));
  EXPECT_EQ(label_text(part("pageLABEL1")), "GOOD");
  press("pageICON1");
  EXPECT_THAT(learned(), HasSubstr("GOOD=1"));

  write("SECOND.PAG", "A.MAC;OK;A;mended");
  press("pageLABEL2");
  EXPECT_EQ(label_text(part("pageLABEL0")), "MENDED");
  press("pageESC");
  EXPECT_EQ(CpyPageName(), "FIRST");

  cv()->LearnMode = kAppendMode;  // the screen that will cover the page hasn't come up yet
  const std::string before = learned();
  press("pageICON1");
  EXPECT_EQ(learned(), before);
}

TEST_F(LearnWindow, KeyedCommandsScreenshot) {
  keyboard_switch(true);
  EXPECT_EQ(key_in("a = 2*3"), "OK");
  EXPECT_EQ(key_in("p = define/point; a, 2, 3"), "OK");
  EXPECT_EQ(key_in(""), GetError(kErrNothingTyped));
  EXPECT_THAT(key_in("B = 1" + std::string(195, ' ')), HasSubstr("199"));
  EXPECT_EQ(key_in("MACRO/PAGE; X"), GetError(kErrNotKeyed));
  EXPECT_NE(key_in("Q = DEFINE/POINT; NOSUCH, 2, 3"), "OK");
  EXPECT_NE(key_in("TEXT/REMARK; {"), "OK");
  press("keySTATUSUNIT");
  EXPECT_EQ(text_value(part("keyIN")), "UNITS/MM;");
  EXPECT_EQ(key_in("BACK = UNITS/INCH;"), "OK");
  EXPECT_EQ(label_text(part("keySTATUSUNIT")), "ENGLISH");
  EXPECT_THAT(learned(), testing::EndsWith("A=2*3\nP=DEFINE/POINT;A,2,3\nBACK=UNITS/INCH;\n"));
  EXPECT_EQ(key_in("REPROT/FEATURE;"), GetError(kErrNoCommand));
  EXPECT_EQ(selected(part("keyCMDSLIST")) + selected(part("keyOPTSLIST")), "REPORTFEATURE");
  picture("keyboard");
  EXPECT_FALSE(top_frame());
  EXPECT_THAT(popups, IsEmpty());
  menuab_set(true);
  EXPECT_FALSE(p_is('K'));
}

TEST_F(LearnWindow, AKeyedLineCountsInTheUnitsThatThePageShows) {
  write("BAD.MAC", "#GOTO NOWHERE\n");
  run("UNITS/INCH;\n#RUN BAD\n");  // which waits then
  EXPECT_TRUE(top_frame());
  keyboard_switch(true);
  EXPECT_EQ(label_text(part("keySTATUSUNIT")), "METRIC");
  EXPECT_EQ(key_in("A = 1"), "OK");
  EXPECT_EQ(learned().find("INCH"), std::string::npos);
  run("UNITS/INCH;\n");  // from a pull-down
  EXPECT_EQ(label_text(part("keySTATUSUNIT")), "ENGLISH");
  run("UNITS/MM;\n#ABORT\n");
  EXPECT_EQ(label_text(part("keySTATUSUNIT")), "ENGLISH");
  menuab_set(true);
}

TEST_F(LearnWindow, AProtectedTextIsRefusedAndAnotherGoesAside) {
  namespace fs = std::filesystem;
  tree().write(kText, "OLD = 1\n");
  fs::permissions(tree()(kText), fs::perms::owner_read);
  learn_entry();
  fs::permissions(tree()(kText), fs::perms::owner_all);
  EXPECT_THAT(popups, ElementsAre(HasSubstr("can't begin")));
  EXPECT_EQ(cv()->LearnMode, kIdleMode);
  EXPECT_EQ(tree().read(kText), "OLD = 1\n");

  run("#SET %LEARN , NOSUCH");
  learn_entry();
  EXPECT_EQ(tree().read(std::string(kText) + ".001"), "OLD = 1\n");
  EXPECT_FALSE(fs::exists(tree()(kText)) || IsWaitOn() || top_frame());
  EXPECT_THAT(popups.back(), HasSubstr("NOSUCH"));
  run("#SET %LEARN , \"\"");
}

TEST_F(LearnWindow, LearningGoesOnWhenItsTextCantBeStored) {
  keyboard_switch(true);
  EXPECT_EQ(key_in("A = 1"), "OK");
  std::filesystem::create_directory(tree()(kText));  // no text can take its place
  EXPECT_NE(key_in("ENDOF/PROGRAM;"), "OK");
  EXPECT_EQ(cv()->LearnMode, kLearnMode);
  std::filesystem::remove(tree()(kText));
  EXPECT_EQ(key_in("B = 2"), "OK");
  EXPECT_THAT(learned(), testing::EndsWith("\nA=1\nB=2\n"));
}

TEST_F(LearnWindow, LocatorsAndSelectMenusScreenshot) {
  define_features();
  std::string answers;
  const auto note = [&](std::string_view answer, std::string_view name) {
    answers += std::string(answer) + std::string(name.substr(0, 1)) + " ";
  };
  recall_entry(
      "Work plane", "P2", [](NameList& l) { return ListFeatureId(-1, false, 99, l); }, note);
  picture("recall-locators");
  press("recallLOC2"), press("recallLOC3"), controller_says(kDoneButton);
  recall_entry(
      "None", "", [](NameList&) { return 0; }, note);
  EXPECT_EQ(answers, "okF ERROR ");

  vmenu_select(700, 500, {"ONE", "", "THREE"}, 0,
               [&](char letter, int chosen) { answers = letter + std::to_string(chosen); });
  press("menuITEM2");
  picture("select-menu");
  press("menuOK");
  EXPECT_EQ(answers, "o2");
  hmenu_multi(0, 0, {"X", "Y"}, {true, false}, [&](char letter, const std::vector<bool>& flags) {
    answers = letter + std::to_string(flags[0]) + std::to_string(flags[1]);
  });
  press("menuITEM0"), press("menuITEM1"), press("menuESC");
  EXPECT_EQ(answers, "e01");
  EXPECT_EQ(Wt_num() + counter_level(), 0);
}

// --- What is shipped

class Shipped {
 public:
  explicit Shipped(LearnWindow& window) : window_(window) {}

  // As an operator who types into the empty fields and takes features that fit.
  void try_out(const std::string& what, const std::function<void()>& start) {
    window_.popups.clear();
    start();
    window_.go_on();
    if (window_.asks()) expect_help(current_help());
    for (int question = 0; question < 3 && window_.asks(); ++question) answer();
    if (m_is('R')) window_.press("resOK");
    EXPECT_FALSE(window_.asks()) << what << ": " << MI.error;
    abort_macrofile(kErrAborted);
    for (const std::string& popup : window_.popups)
      EXPECT_THAT(popup, HasSubstr(GetError(kErrNotOffered).substr(0, 20))) << what;
  }

  static void expect_help(const std::string& key) {
    std::vector<HelpTopicEntry> topics;
    std::string path;
    ASSERT_EQ(get_topic_list("HELP.IDX", topics), 0);
    EXPECT_EQ(std::ranges::count(topics, key, &HelpTopicEntry::key), 1) << key;
    EXPECT_EQ(dirPath(path, key, kHelpClass), 0) << key;
  }

 private:
  void answer() {
    for (int i = 0; i < 3; ++i)
      if (Widget field = window_.part("aKEYIN-" + std::to_string(i)); text_value(field).empty())
        text_set(field, current_help() == "FL_VALUE" && i == 0 ? "V" : "1");
    const InputEntry* list = exclusive_entry();
    if (list && list->kind == InputKind::kRecallMany) window_.choose("aMULTIPLE", 1);
    if (list && list->kind == InputKind::kMulti) {
      static const std::map<std::string, Names> kFeatures = {
          {"AL_PART", {"F1", "F2", "P1"}}, {"CO_DIST", {"P1", "P2"}}, {"CO_ANGLE", {"F1", "F2"}},
          {"CO_POINT", {"L1", "F1"}},      {"CO_LINE", {"F1", "F2"}}, {"CO_MIDDLE", {"P1", "P2"}},
          {"CO_PROJECT", {"P1", "F2"}}};
      int item = 0;
      for (const std::string& name : kFeatures.at(current_help())) {
        window_.press("aMULTI-" + std::to_string(item++));
        XmListSelectItem(window_.part("aRECALL"), xms_OneString(name), True);
      }
    }
    if (current_help() == "AL_PART") window_.press("aSELECT-0-5");
    window_.press("aOK");
  }

  LearnWindow& window_;
};

TEST_F(LearnWindow, EveryShippedButtonDoesItsJob) {
  load_menus();
  EXPECT_EQ(form_error_limit, 0.05);
  Shipped shipped(*this);
  fakes().UpdatePause = [](std::string_view) { return 0; };
  define_features();
  run("L1 = DEFINE/LINE; 1, 1, 1, 0, 0, 1\nQUALIFY/DIAMETER; 2\nQUALIFY/SAVE; SOME");
  const std::function<void()> try_page = [&] {
    PageButton page;
    page.name = CpyPageName();
    Shipped::expect_help(page.name);
    std::vector<PageButton> buttons;
    ASSERT_EQ(page_load_MENUB(page, 13, buttons), 0);
    for (const PageButton& button : buttons) {
      if (button.name == "FL_END") continue;  // last of all
      shipped.try_out(button.name, [&] { press("pageICON" + std::to_string(button.number)); });
      if (button.kind == PageButton::kPage) try_page(), press("pageESC");
    }
  };
  for (int slot = 0; slot < 10; ++slot) press("menu_B" + std::to_string(slot)), try_page();
  for (const char* name :
       {"MEAS_RECA", "MEAS_HIT", "MEAS_GEN", "SCAN_1", "SCAN_2", "SCAN_3", "SCAN_4"})
    shipped.try_out(name, [&] { run_macro(name, false, false, false); });

  menuab_set(true);
  for (int slot = 0; slot < 10; ++slot)
    for (Widget entry : p_GetChildren(part("menu_APANE" + std::to_string(slot))))
      if (XmIsPushButtonGadget(entry) && label_text(entry) != "End the program")
        shipped.try_out(label_text(entry), [&] { click(entry); });
  for (int number = 0; db_Cmd(number); ++number)
    EXPECT_EQ(whole_commands.contains(number), !db_minorlist(number, kInPalette).empty())
        << db_major(number);

  shipped.try_out("FL_END", [] { macrob_activate("FL_END"); });
  EXPECT_EQ(cv()->LearnMode, kIdleMode);
  EXPECT_THAT(tree().read(kText),
              AllOf(HasSubstr("DISTANCE/SPACE; P1, P2"), HasSubstr("ALIGN/PART; F1, F2, P1, X-ZY"),
                    testing::EndsWith("ENDOF/PROGRAM;\n")));
}

TEST_F(LearnWindow, MenusAndPagesScreenshot) {
  load_menus();
  EXPECT_EQ(CpyPageName(), "TIPS");
  for (int slot = 0; slot < 10; ++slot) {
    press("menu_B" + std::to_string(slot));
    picture("page-" + std::string(CpyPageName()));
  }
  menuab_switch(true);
  EXPECT_TRUE(shown("menu_A0") && !shown("menu_B0"));
  click(part("item_0_8"));
  EXPECT_TRUE(p_is('P') && shown("pageESC"));
  menuab_switch(true);
  EXPECT_EQ(CpyPageName(), "SETTINGS");
  EXPECT_EQ(menu_MENUA("OK"), kErrTooManyMenus);
  EXPECT_EQ(menu_SEPARATOR(), kErrNoMenuOpen);
}

// Last, since it starts the menus anew.
TEST_F(LearnWindow, APullDownTakes29EntriesAndMustBeEnded) {
  int32_t subscription = 0;
  menu_hook(QT_INIT, 0, subscription);
  ASSERT_EQ(menu_MENUA("OK"), 0);
  EXPECT_EQ(menu_MENUA("OK"), kErrMenuStillOpen);
  for (int i = 0; i < 29; ++i) ASSERT_EQ(i % 2 ? menu_SEPARATOR() : menu_ITEM({}), 0) << i;
  EXPECT_EQ(menu_ITEM({}), kErrMenuFull);
  EXPECT_EQ(menu_SEPARATOR(), kErrMenuFull);
  EXPECT_EQ(menu_ENDMENU(), 0);
}

}  // namespace
}  // namespace qt7::test
