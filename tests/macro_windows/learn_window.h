// The learn window with the shipped menus, in the test's own process.
#pragma once
#include <gmock/gmock.h>

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/plot/report/printer_commands.h"
#include "qt7/plot/report/report_commands.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/macro/input_screen.h"
#include "qt7/screens/macro/keyboard_entry.h"
#include "qt7/screens/macro/learn_entry.h"
#include "qt7/screens/macro/menus.h"
#include "qt7/screens/macro/pages.h"
#include "qt7/screens/macro/recall_screen.h"
#include "qt7/screens/results/results_parts.h"
#include "qt7/screens/results/results_screen.h"
#include "tests/support/fakes.h"
#include "tests/support/pictures.h"
#include "tests/support/stand_ins.h"
#include "tests/support/test_windows.h"
// The toolkit's macros come last.
#include <Mrm/MrmPublic.h>

namespace qt7::test {

inline std::set<int> whole_commands;  // whose palettes were asked for

class NotedPalettes : public NoLearnScreens {
  int pal_activate(int command, int32_t option) override {
    if (option == 0) whole_commands.insert(command);
    return 1;
  }
  int res_entry(pcd& record) override { return qt7::res_entry(record); }
};

// The toolkit starts once in a process.
class LearnWindow : public testing::Test {
 public:
  static constexpr const char* kText = "/u/qt7/part/P/program/P";
  static PrivateTree& tree() { return windows_tree(); }

  static void SetUpTestSuite() {
    start_toolkit();
    for (const char* folder :
         {"program", "info", "buffer", "feature", "contour", "formraw", "plot", "stat", "cad"})
      std::filesystem::create_directories(tree()("/u/qt7/part/P") / folder);
    for (const char* folder : {"usr_data/macro/english", "run_data/tip", "run_data/alignment"})
      std::filesystem::create_directories(tree()("/u/qt7") / folder);
    XdvName = kNoController | kStandsAlone;
    register_interpreter_handlers();
    register_measuring_handlers();
    register_report_handlers();
    register_printer_handlers();
    register_frame_hooks();
    register_execute_hooks();
    register_macro_screens();
    register_results_screen();
    MrmRegisterArg buttons{const_cast<char*>("ResCmds"),
                           reinterpret_cast<XtPointer>(results_button_pressed)};
    MrmRegisterNames(&buttons, 1);
    ASSERT_EQ(QT_startup(0), 0);
    std::string path;
    f_InitFiles("P", "P", path);
    mainwin_create();
    msge_create(), Prte_create(), Pause_create();
    ASSERT_EQ(QT_init(0), 0);
    msg_create(), p_create(), help_create("HELP.IDX");
    MI_init(), recall_create(), key_create(), page_create(), res_create();
    UID_resolve();
  }

  // Error popups are read and confirmed.
  void SetUp() override {
    fakes().ServeIdleTurn = [this](bool polling) {
      if (polling || !msge_is()) return;
      popups.push_back(label_text(part("msgeMSG")));
      std::ranges::replace(popups.back(), '\n', ' ');
      press("msgeOK");
    };
    ASSERT_EQ(QT_session(0), 0);
    begin();
  }
  void TearDown() override {
    abort_macrofile(kErrAborted);
    fakes() = {};
  }

  static void begin() {
    abort_macrofile(kErrAborted);
    cv()->LearnMode = kLearnMode;
    menuab_set(false);
    learn_entry();
  }
  static void load_menus() {
    if (!XtNameToWidget(toolkit().toplevel, "*menu_APANE0")) {
      ASSERT_EQ(run_macro("QT7.MAC", true, true, true), 0);
    }
    begin();
  }

  static Widget part(const std::string& name) {
    Widget found = XtNameToWidget(toolkit().toplevel, ("*" + name).c_str());
    EXPECT_TRUE(found) << name;
    return found;
  }
  static bool shown(const std::string& name) { return XtIsManaged(part(name)); }
  static int top_of(const std::string& name) {
    Position y = 0;
    XtVaGetValues(part(name), XmNy, &y, nullptr);
    return y;
  }
  static bool asks() { return IsPopup(part("input_SHELL")); }
  static void click(Widget button) {
    XtCallCallbacks(button, const_cast<char*>(XmNactivateCallback), nullptr);
  }
  static void go_on() {
    for (int turn = 0; turn < 100 && NextCall();) ++turn;
    FlushAllEvents();
  }
  static void press(const std::string& name) {
    ASSERT_TRUE(shown(name)) << name;
    click(part(name));
    if (name != "msgeOK") go_on();
  }
  static void choose(const std::string& list, int position) {
    XmListSelectPos(part(list), position, True);
    go_on();
  }
  static std::string label_text(Widget label) {
    XmString string = nullptr;
    XtVaGetValues(label, XmNlabelString, &string, nullptr);
    char* text = static_cast<char*>(
        XmStringUnparse(string, nullptr, XmCHARSET_TEXT, XmCHARSET_TEXT, nullptr, 0, XmOUTPUT_ALL));
    const std::string result = text ? text : "";
    XtFree(text);
    XmStringFree(string);
    return result;
  }

  static void write(const std::string& name, const std::string& text) {
    tree().write("/u/qt7/usr_data/macro/english/" + name, text);
  }
  static void run(const std::string& text) {
    write("T.MAC", text);
    macrob_activate("T");
    go_on();
  }
  static std::string key_in(const std::string& line) {
    text_set(part("keyIN"), line);
    press("keyOK");
    return label_text(part("keyERROR"));
  }
  static void define_features() {
    run("P1 = DEFINE/POINT; 1, 2, 3\nP2 = DEFINE/POINT; 4, 6, 3\n"
        "F1 = DEFINE/PLANE; 0, 0, 0, 0, 0, 1\nF2 = DEFINE/PLANE; 0, 0, 0, 1, 0, 0");
  }
  static std::string learned() {
    EXPECT_EQ(BuildAscii(), 0);
    std::string text = tree().read(kText);
    std::erase(text, ' ');
    return text;
  }
  static void picture(const std::string& name) { test::picture(name, FlushAllEvents); }

  std::vector<std::string> popups;
};

// With the real argument screen in place of the noted palettes.
class AllLearnScreens : public LearnWindow {
 public:
  static inline bool in_use = false;
  AllLearnScreens() { in_use = true; }
  ~AllLearnScreens() override { in_use = false; }
};

}  // namespace qt7::test
