// A part program runs in the window, and the operator answers on the screens that it opens.
#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/frame_roles.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colour_file.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/plot/report/printer_commands.h"
#include "qt7/plot/report/report_commands.h"
#include "qt7/screens/correct/option_screen.h"
#include "qt7/screens/execute/history_window.h"
#include "qt7/screens/execute/measure_screen.h"
#include "qt7/screens/execute/prompt_screen.h"
#include "qt7/screens/execute/text_area.h"
#include "qt7/screens/execute/window.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "tests/support/fakes.h"
#include "tests/support/pictures.h"
#include "tests/support/test_windows.h"

namespace qt7 {

extern std::function<int(std::string_view)> fake_xscan_entry;  // see wiring.cpp

namespace {

constexpr const char* kText = "/u/qt7/part/P/program/P";

test::PrivateTree& tree() { return test::windows_tree(); }

std::string plain_text(XmString string) {
  char* text = static_cast<char*>(
      XmStringUnparse(string, nullptr, XmCHARSET_TEXT, XmCHARSET_TEXT, nullptr, 0, XmOUTPUT_ALL));
  const std::string result = text ? text : "";
  XtFree(text);
  return result;
}

std::string label_text(Widget label) {
  XmString string = nullptr;
  XtVaGetValues(label, XmNlabelString, &string, nullptr);
  const std::string result = plain_text(string);
  XmStringFree(string);
  return result;
}

// The toolkit starts once in a process.
class RunningProgram : public testing::Test {
 public:
  static void SetUpTestSuite() {
    test::start_toolkit("1280x1024x24");
    for (const char* folder :
         {"program", "info", "buffer", "feature", "contour", "formraw", "plot", "stat", "cad"})
      std::filesystem::create_directories(tree()("/u/qt7/part/P") / folder);
    XdvName = kNoController | 0x800;
    register_interpreter_handlers();
    register_measuring_handlers();
    register_report_handlers();
    register_printer_handlers();
    register_frame_hooks();
    register_execute_hooks();
    ASSERT_EQ(QT_startup(0), 0);
    std::string path;
    f_InitFiles("P", "P", path);
    mainwin_create();
    msge_create(), Prte_create(), Pause_create();
    ASSERT_EQ(QT_init(0), 0);
    msg_create(), help_create("HELP.IDX");
    UID_resolve();
    cv()->LearnMode = kExecuteMode;
    x_show();
  }

  static Widget part(const char* name) {
    Widget found = XtNameToWidget(execute_form(), (std::string("*") + name).c_str());
    EXPECT_TRUE(found) << name;
    return found;
  }
  static void press(const char* name) {
    ASSERT_TRUE(XtIsManaged(part(name))) << name;
    XtCallCallbacks(part(name), const_cast<char*>(XmNactivateCallback), nullptr);
  }

  // Each step runs on an idle turn of the screen that waits.
  int run(const std::string& text, std::vector<std::function<void()>> steps) {
    tree().write(kText, text);
    EXPECT_EQ(GuiInter(RESETALL), 0);
    EXPECT_EQ(GuiInter(RESETTREE), 0);
    EXPECT_EQ(GuiInter(PREPROCBLK), 0);
    std::size_t next = 0;
    fakes().ServeIdleTurn = [&](bool polling) {
      MainFrame().ServeIdleTurn(polling);
      if (!polling && next < steps.size()) steps[next++]();
    };
    gm->co = {};
    const int result = GuiInter(EXECPRE);
    fakes().ServeIdleTurn = {};
    EXPECT_EQ(next, steps.size());
    return result;
  }
  static std::string shown() { return show_end_of_text(), text_value(part("xTEXT")); }

  // Red ones begin with "!".
  static std::string lines_of(Widget list) {
    XmString* items = nullptr;
    int count = 0;
    XtVaGetValues(list, XmNitems, &items, XmNitemCount, &count, nullptr);
    std::string lines;
    for (int i = 0; i < count; ++i)
      lines += (is_red(items[i]) ? "!" : "") + plain_text(items[i]) + '\n';
    return lines;
  }
  static bool is_red(XmString line) {
    XmStringContext context;
    if (!XmStringInitContext(&context, line)) return false;
    bool red = false;
    unsigned length = 0;
    XtPointer value = nullptr;
    for (XmStringComponentType part;
         (part = XmStringGetNextTriple(context, &length, &value)) != XmSTRING_COMPONENT_END;
         XtFree(static_cast<char*>(value)))
      red |= part == XmSTRING_COMPONENT_RENDITION_BEGIN;
    XmStringFreeContext(context);
    return red;
  }

  static void picture(const std::string& name) { test::picture(name, FlushAllEvents); }
};

TEST_F(RunningProgram, EachReportHasItsHeadingAndRedLinesAndStaysInTheTextWithScreenshot) {
  const std::string heading =
      "FEATURE    AX   MEASURED    NOMINAL      UPPER      LOWER  DEVIATION  IN OR OUT\n";
  const std::string good =
      "A          X       5.000      5.000      0.100     -0.100      0.000 -----*----\n";
  const std::string bad =
      "B          X       5.300      5.000      0.100     -0.100      0.300      0.200\n";
  const auto expect_report = [&](const std::string& line) {
    EXPECT_EQ(lines_of(part("xresVIEW")), heading + line);
    picture("preview-in-a-run");
    press("xresOK");
  };
  const int result =
      run("A = DEFINE/POINT; 5, 6, 7\nB = DEFINE/POINT; 5.3, 6, 7\n"
          "REPORT/FORMAT; TOLERANCE, BY_AXIS, SCREEN\nREPORT/NOMINAL; X, 5, 0.1, -0.1\n"
          "REPORT/FEATURE; A, X, , SCREEN\nREPORT/FEATURE; B, X, , SCREEN\n",
          {[&] { expect_report(good); }, [&] { expect_report("!" + bad); }});
  EXPECT_EQ(result, 0);
  EXPECT_EQ(shown(), heading + good + heading + bad);
}

// The one below hides the last line, for whose length it is needed.
TEST_F(RunningProgram, ScrollBarsComeToRestWhateverIsWritten) {
  Widget text = part("xTEXT");
  XtAppContext application = XtWidgetToApplicationContext(text);
  const auto comes_to_rest = [&] {
    constexpr int kMostEvents = 1000;
    for (int event = 0; event < kMostEvents; ++event) {
      XSync(XtDisplay(text), False);
      if (!XtAppPending(application)) return true;
      XtAppProcessEvent(application, XtIMAll);
    }
    return false;
  };
  for (int lines = 1; lines < 80; ++lines) {
    TextScreen(std::string(lines, '\n'));
    append_text(std::string(300, 'x'));
    show_end_of_text();
    ASSERT_TRUE(comes_to_rest()) << lines;
    Position x = 0, y = 0;
    EXPECT_TRUE(XmTextPosToXY(text, lines, &x, &y)) << "its last line is hidden: " << lines;
  }
}

TEST_F(RunningProgram, EveryPartOfEveryFormHasItsColoursItsPictureAndItsWords) {
  ColorFile colours([](std::string_view) { return 0L; });
  colours.read("colors.QT7", tree().read("/u/qt7/def_data/misc/colors.QT7"));
  ASSERT_FALSE(all_forms().empty());
  for (const Form& form : all_forms()) {
    std::set<std::string_view> names;
    for (const WidgetRow& row : form.rows()) {
      SCOPED_TRACE(std::string(XtName(form.widget())) + "." + row.path);
      const std::string_view path = row.path;
      EXPECT_TRUE(names.insert(path.substr(path.rfind('.') + 1)).second) << "one name twice";
      EXPECT_TRUE(!row.color_class || colours.of_class(row.color_class));
      EXPECT_TRUE(!row.icon || tree().exists(std::string("/u/qt7/def_data/icon/") + row.icon));
      Widget part = row.path[0] ? XtNameToWidget(form.widget(), row.path) : form.widget();
      if (!row.icon || !XmIsPushButton(part)) continue;
      const int says = row.says ? row.says : usual_button_text(row.icon);
      EXPECT_TRUE(says && !GetTextPtr(kText20, says).empty()) << "neither caption nor tool tip";
    }
  }
}

TEST_F(RunningProgram, TheOptionShownIsTheOneChosenScreenshot) {
  const auto choose = [](const char* toggle, const char* button) {
    fakes().ServeIdleTurn = [&](bool) {
      test::picture("options");
      if (toggle) XmToggleButtonSetState(part(toggle), True, True);
      press(button);
    };
    std::string name = "before";
    const int result = OptionScreen("LOOP/NOSUCH;", cmd::kLoop, kErrNoOption, name);
    fakes().ServeIdleTurn = {};
    EXPECT_EQ(current_sub_screen(), nullptr);
    return name + " " + std::to_string(result);
  };
  EXPECT_EQ(choose("xoptOPTION3", "xoptOK"), "START 0");
  EXPECT_EQ(choose(nullptr, "xoptOK"), "CONTINUE 0");
  EXPECT_EQ(choose("xoptOPTION1", "xoptESC"), "before -8");
}

TEST_F(RunningProgram, TheLastPassOfAnAlignmentReplacesTheOneBeforeScreenshot) {
  const std::string pass = "L1            10.000    10.000    -0.006    0.006(+Z)";
  StatWinDisplay("The pass before");
  StatWinDisplay(pass);
  picture("alignment-status");
  EXPECT_TRUE(XtIsManaged(part("xstatwinFORM")));
  EXPECT_EQ(text_value(part("xstatwinTEXT")), pass);
}

TEST_F(RunningProgram, TheDrivesWaitForTheOperatorsConsent) {
  for (const JogKey key : {JogKey::kDone, JogKey::kEscape}) {
    bool asked = false;
    fakes().ServeIdleTurn = [&](bool) {
      if (!msge_is()) return;
      asked = true;
      msge_counter(key);
    };
    EXPECT_EQ(the_operator().MsgeConfirm("", "Engage the drives now"), key == JogKey::kDone);
    EXPECT_TRUE(asked);
  }
  fakes().ServeIdleTurn = {};
}

TEST_F(RunningProgram, AsksForANumberAndGoesOnWithIt) {
  const int result =
      run("V1=TEXT/PROMPT;{\nHow long is the part?\n}\n"
          "FILE/WRITE; SCREEN, \"%g\", V1+1\n",
          {[] {
             EXPECT_EQ(text_value(part("xpromptTEXT")).substr(0, 21), "How long is the part?");
             text_set(part("xpromptREPLY"), "1.2.3");
             press("xpromptOK");
           },
           [] {
             EXPECT_TRUE(XtIsManaged(part("xpromptFORM")));
             text_set(part("xpromptREPLY"), "41");
             press("xpromptOK");
           }});
  EXPECT_EQ(result, 0);
  EXPECT_EQ(shown(), "42");
  EXPECT_FALSE(XtIsManaged(part("xpromptFORM")));
}

TEST_F(RunningProgram, KeysChooseFromAMenuWithScreenshot) {
  PromptSetup menu;
  menu.title = "THE HIT IS MISSING";
  menu.choices = {{"Try again", true, "R"}, {"Go on", true, "G"}};
  menu.enter_choice = 0;
  menu.done_choice = 1;
  std::string reply;
  fakes().ServeIdleTurn = [](bool) {
    picture("menu");
    XKeyEvent escape = {};
    escape.type = KeyPress;
    escape.display = toolkit().display;
    escape.window = XtWindow(part("xpromptREPLY"));
    escape.keycode = XKeysymToKeycode(escape.display, XK_Escape);
    XSendEvent(escape.display, escape.window, True, KeyPressMask,
               reinterpret_cast<XEvent*>(&escape));
    FlushAllEvents();
  };
  EXPECT_EQ(PromptScreenReply(kAsksChoice, menu, "The probe touched nothing.", reply), 0);
  EXPECT_EQ(reply, "G");
  fakes().ServeIdleTurn = [](bool) { press("xpromptOK"); };
  EXPECT_EQ(PromptScreenReply(kAsksChoice, menu, "The probe touched nothing.", reply), 0);
  EXPECT_EQ(reply, "R");
  fakes().ServeIdleTurn = {};
}

TEST_F(RunningProgram, TheOperatorMeasuresAndSeesTheReport) {
  const auto hit_at = [](double x, double y) {
    return [x, y] {
      const double position[9] = {x, y, 0, -x, -y, 0, 0, 0, 0};  // towards the middle
      std::copy_n(position, 9, new_counter());
      press("xmeasHIT");
    };
  };
  const int result =
      run("C1=GEOM/CIRCLE; XY_PLANE\nMANUAL/HITS; 3\nDONE/;\nREPORT/FEATURE; C1, XYD\n",
          {hit_at(10, 0), hit_at(-10, 0),
           [&] {
             EXPECT_EQ(label_text(part("xmeasTAKEN")), "2");
             EXPECT_EQ(label_text(part("xmeasREQUIRED")), "3");
             hit_at(0, 10)();
           },
           [] {},
           [] {
             ASSERT_TRUE(XtIsManaged(part("xresFORM")));
             EXPECT_EQ(label_text(part("xresLLF")), "REPORT/FEATURE; C1");
             EXPECT_THAT(lines_of(part("xresVIEW")), testing::HasSubstr("D      16.000"));
             press("xresOK");
           }});
  EXPECT_EQ(result, 0);
}

TEST_F(RunningProgram, TheHistoryShowsEachCommandOnceHoweverOftenItIsOpenedScreenshot) {
  EXPECT_EQ(run("ON_ERROR/GENERAL; V2\nREPORT/NOMINAL; D, TWENTY, 0.1\nV2=2\n", {}), 0);
  const auto form = std::ranges::find(all_forms(), "xhistFORM", [](const Form& each) {
    return std::string(XtName(each.widget()));
  });
  ASSERT_NE(form, all_forms().end());
  for (int i = 0; i < 2; ++i) {
    HIST_on("test");
    XmString* items = nullptr;
    int count = 0;
    XtVaGetValues((*form)["xhistLIST"], XmNitems, &items, XmNitemCount, &count, nullptr);
    ASSERT_EQ(count, 12) << "with an error of two lines";
    EXPECT_EQ(plain_text(items[6]), " ");
    EXPECT_THAT(plain_text(items[8]), testing::StartsWith("  2  REPORT/"));
    EXPECT_THAT(plain_text(items[9]), testing::StartsWith("      Argument 2"));
    EXPECT_THAT(plain_text(items[11]), testing::StartsWith("  3 V2"));
    picture("history");
    HIST_off("test");
  }
}

TEST_F(RunningProgram, OnlyALargeFormErrorIsAskedAboutWithScreenshot) {
  form_error_limit = 0.1;
  FM_bError.set(0);
  EXPECT_EQ(FormErrScreen(5), 0);
  FM_bError.set(1);
  EXPECT_EQ(FormErrScreen(0.1), 0);
  // A press while the screen still comes up is no answer.
  bool pressed_early = false;
  WaitSetFunc(ClientMessage, [&](XEvent&) {
    press("xformOK");
    pressed_early = true;
    return false;
  });
  XEvent event = {};
  event.xclient.type = ClientMessage;
  event.xclient.window = XtWindow(execute_form());
  event.xclient.format = 32;
  XSendEvent(toolkit().display, event.xclient.window, False, NoEventMask, &event);
  XSync(toolkit().display, False);
  fakes().ServeIdleTurn = [&](bool) {
    EXPECT_TRUE(pressed_early);
    picture("form_error");
    if (!XtIsManaged(part("xformRETRY"))) WaitSet("test", -1, true);
    press("xformRETRY");
  };
  EXPECT_EQ(FormErrScreen(0.11), 1);
  cv()->inch = 1;  // the limit stays in mm
  EXPECT_EQ(FormErrScreen(0.0039), 0);
  EXPECT_EQ(FormErrScreen(0.004), 1);
  cv()->inch = 0;
  fakes().ServeIdleTurn = {};
  WaitSetFunc(ClientMessage, {});
}

TEST_F(RunningProgram, ARunThatIsGivenUpAtTheFormErrorDoesNotGoOn) {
  form_error_limit = -1;
  FM_bError.set(1);
  const auto hit = [] { press("xmeasHIT"); };  // at a desk the probe is somewhere else each time
  const int result = run("C1=GEOM/CIRCLE; XY_PLANE\nMANUAL/HITS; 3\nDONE/;\nV1=1\n",
                         {hit, hit, hit, [] {},
                          [] {
                            EXPECT_TRUE(XtIsManaged(part("xformFORM")));
                            WaitSet("test", -197, true);
                          }});
  EXPECT_EQ(result, -197);
  FM_bError.set(0);
}

TEST_F(RunningProgram, AnAnalogScanCountsTheHitsThatAreStoredAlready) {
  MEASSCREEN request;
  request.ScreenType = kScanScreen | kAnalogScan;
  request.FlushPoints = true;
  EXPECT_EQ(MeasureScreen(request), -129);
  fake_xscan_entry = [](std::string_view) {
    PointsInFile = 30, PointsRequested = 4;
    return 0;
  };
  fakes().ServeIdleTurn = [](bool) { press("xmeasOK"); };
  EXPECT_EQ(MeasureScreen(request), 0);
  EXPECT_EQ(request.Taken, 34);
  fakes().ServeIdleTurn = {};
  fake_xscan_entry = {};
  PointsInFile = PointsRequested = 0;
}

TEST_F(RunningProgram, HitsThatCantBeStoredEndTheMeasureScreen) {
  fakes().ServeIdleTurn = [](bool) { WaitSet("test", 0, true); };
  const int hits = std::exchange(PointsRequested, kMaxHits + 1);
  MEASSCREEN request;
  request.FlushPoints = true;
  EXPECT_LT(MeasureScreen(request), 0);
  EXPECT_FALSE(XtIsManaged(part("xmeasHIT")));
  PointsRequested = hits;
  fakes().ServeIdleTurn = {};
}

}  // namespace
}  // namespace qt7
