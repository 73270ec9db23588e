#include "qt7/screens/execute/history_window.h"

#include <Xm/XmAll.h>

#include <sstream>
#include <string>
#include <vector>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/screens/run/command_history.h"

namespace qt7 {
namespace {

constexpr int kTitle = 417;
enum HistoryButtonBit { kHelp = 1, kOkButton = 2 };

constexpr WidgetRow kParts[] = {
    {"", "MainWindow", kPlain},
    {"xhistFrameLABEL", "HistoryLabel", kPlain},
    {"xhistFrameLABEL.xhistLABEL", "HistoryLabel", kPlain},
    {"xhistFrameLIST", "MainWindow", kPlain},
    {"xhistFrameLIST.xhistLISTSW", "MainWindow", kPlain},
    {"xhistFrameLIST.xhistLISTSW.xhistLIST", "HistoryList", kPaper},
    {"xhistCMDS", "Toolbar", kFrame},
    {"xhistCMDS.xhistHELP", "Help", kAction, "HELP.ICN"},
    {"xhistCMDS.xhistOK", "OK", kYes, "OK.ICN"},
};

struct HistoryWindow {
  Widget shell = nullptr, label = nullptr, list = nullptr, ok = nullptr;
  ButtonGroup buttons;
  bool shown = false;
} window;

void show_history() {
  constexpr const char* kIndent = "      ";
  std::string text;
  std::vector<bool> is_error;
  const auto add = [&](const std::string& line, bool error) {
    text += line + '\n';
    is_error.push_back(error);
  };
  for (int i = 0; i < kHistoryCommands; ++i) {
    const Co* co = history_command(i);
    if (co && !co->Label.empty()) LabelSetString(window.label, co->Label.view());
    add(history_line(i), false);
    std::istringstream error(history_error(i));
    for (std::string line; std::getline(error, line);) add(kIndent + line, true);
  }
  ListShowText(window.list, text,
               [&, row = 0u](std::string_view) mutable { return is_error[row++]; });
  XmListSetBottomPos(window.list, 0);
}

void on_button(Widget button, int bit, std::function<void()> action) {
  on_press(button, [bit, action] {
    run_command(window.buttons, bit, "HISTcmds", [&] { return action(), true; });
  });
}

void empty_list() {
  LabelSetString(window.label, "   ");
  ListDeleteItems(window.list);
  ListAddItems(window.list, std::vector<std::string>(kHistoryCommands, " "), 0);
}

int HIST_init(int result) {
  window.shell = make_popup_shell("history_SHELL", GetTextPtr(kText20, kTitle));
  const Form form(window.shell, "xhistFORM", kParts);
  window.label = form["xhistLABEL"];
  window.list = form["xhistLIST"];
  window.ok = form["xhistOK"];
  list_vColor(window.list, "SBLLF", kGray, kWhite);
  text_hFatter2(window.list, 25);
  text_hColor(window.list, "SBLLF", kGray, kWhite);
  on_button(form["xhistHELP"], kHelp, [] { help_entry("COUNTER"); });
  on_button(form["xhistOK"], kOkButton, [] {
    question_answered();
    HIST_off("HIST_ok");
    GrabTheFocus(toolkit().toplevel);
  });
  manage(form.widget(), true);
  let_close(window.shell, [] { HIST_off("let_close"); });
  return result;
}

}  // namespace

int HIST_hook(int32_t command, int result, int32_t& subscription) {
  switch (command) {
    case QT_STARTUP:
      subscription = QT_INIT | QT_SESSION | QT_ENDSESSION;
      window.shown = false;
      return result;
    case QT_INIT:
      result = HIST_init(result);
      return result ? result : HIST_reset();
    case QT_SESSION:
      HIST_off("HIST_hook");
      HIST_reset();
      return result;
    case QT_ENDSESSION:
      HIST_off("HIST_hook");
      return result;
  }
  return result;
}

int HIST_on(const char* name) {
  mp(3, "HIST_on: %s\n", name);
  if (window.shown || !CanHistoryBeUpdated()) return 0;
  empty_list();
  show_history();
  widget_popup(window.shell, XtGrabNone, 250, 100);
  window.shown = true;
  watch_history(show_history);
  CmdsSensitive(window.buttons, ~0u, ~0u);
  GrabTheFocus(window.ok);  // or Return would answer the question that lies below
  return 0;
}

int HIST_off(const char* name) {
  mp(3, "HIST_off: %s\n", name);
  if (!window.shown) return 0;
  watch_history({});
  XtPopdown(window.shell);
  window.shown = false;
  return 0;
}

void HIST_toggle(const char* name) { window.shown ? HIST_off(name) : HIST_on(name); }

int HIST_reset() {
  forget_history();
  if (window.list) empty_list();
  return 0;
}

}  // namespace qt7
