#include "qt7/screens/execute/window.h"

#include <Xm/XmAll.h>

#include <string>

#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/upcalls.h"
#include "qt7/gui/core/deferred_calls.h"
#include "qt7/gui/core/event_filters.h"
#include "qt7/gui/core/life_cycle.h"
#include "qt7/gui/core/modes.h"
#include "qt7/gui/core/startup.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/labels.h"
#include "qt7/gui/motif/texts_lists.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/busy_cursor.h"
#include "qt7/gui/window/main_window.h"
#include "qt7/ipc/server_message.h"
#include "qt7/ipc/status_segment.h"
#include "qt7/link/events.h"
#include "qt7/link/wait_loop.h"
#include "qt7/screens/execute/delay_window.h"
#include "qt7/screens/execute/display_screens.h"
#include "qt7/screens/execute/editor.h"
#include "qt7/screens/execute/history_window.h"
#include "qt7/screens/execute/jump_screen.h"
#include "qt7/screens/execute/pause_screen.h"
#include "qt7/screens/execute/recovery_screen.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/command_history.h"
#include "qt7/screens/run/entries.h"
#include "qt7/screens/run/run_loop.h"
#include "qt7/screens/run/run_window.h"

namespace qt7 {
namespace {

constexpr int kReplyText = 4313;

constexpr WidgetStyle kParts[] = {
    {"xTEXTframe", "ExecScreen"},
    {"xTEXTframe.xTEXTSW", "ExecScreen"},
    {"xTEXTframe.xTEXTSW.xTEXT", "ExecText", nullptr, kBlack, kWhite},
    {"xMENUframe", "MainMenuBar"},
    {"xMENUframe.xMENU", "MainMenuBar"},
    {"xMENUframe.xMENU.xLOGO", "TKLogo", "LOGO.ICN"},
    {"xMENUframe.xMENU.xUSERABORT", "ExecPausePB", "SM_PAUSE.ICN"},
    {"xMENUframe.xMENU.xSTATUS", "ExecStepOFF", "SM_STATUS.ICN"},
    {"xMENUframe.xMENU.xVIEW", "ExecViewPB", "VIEWBLOCK.ICN"},
    {"xMENUframe.xMENU.xHISTORY", "ExecHistoryPB", "HISTORY.ICN"},
};

struct FunctionRow {
  int bit;
  const char* path;
};
constexpr FunctionRow kFunctions[] = {
    {kPauseButton, "xMENUframe.xMENU.xUSERABORT"},
    {kStepButton, "xMENUframe.xMENU.xSTATUS"},
    {kViewButton, "xMENUframe.xMENU.xVIEW"},
    {kHistoryButton, "xMENUframe.xMENU.xHISTORY"},
};

struct ExecuteWindow {
  Widget form = nullptr, text = nullptr;
  Widget sub_screen = nullptr;
  ButtonGroup functions;
} window;

bool available(int function) {
  if (function == kStepButton) return static_cast<bool>(run_window().STEP_toggle);
  if (function == kViewButton) return !IsBlockEmpty() && run_window().block_entry;
  return true;
}

void act(int function) {
  switch (function) {
    case kPauseButton:  // the running interpreter finds it at its next look
      WaitSet("xfunccmds_pause", kAskPause, false);
      return;
    case kStepButton:
      return run_window().STEP_toggle("xfunccmds_status");
    case kViewButton:
      run_window().block_entry("view", "xfunccmds_view()");
      return;
    case kHistoryButton:
      return HIST_toggle("xfunccmds_history");
  }
  fatal("self: illegal cmd");
}

void FuncCmds(Widget, void* data, void*) {
  const int function = static_cast<int>(reinterpret_cast<intptr_t>(data));
  run_command(window.functions, function, "FuncCmds", [function] {
    act(function);
    return true;
  });
}

void unmanage_sub_screen() {
  if (window.sub_screen) manage(window.sub_screen, false);
  window.sub_screen = nullptr;
}

int XQ_init(int result) {
  window.form = need_widget(module_area(), "xFORM");
  SetLabelFGBG(window.form, "ExecScreen", 1, kBlack, kGray);
  name_module_form(ModuleForm::kExecute, window.form);
  style_widgets(window.form, kParts);
  window.text = need_widget(window.form, "xTEXTframe.xTEXTSW.xTEXT");
  text_vColor(window.text, "SBExecText", kGray, kWhite);
  text_hColor(window.text, "SBExecText", kGray, kWhite);
  for (const FunctionRow& row : kFunctions)
    on_activate(need_widget(window.form, row.path), FuncCmds,
                reinterpret_cast<void*>(intptr_t{row.bit}));
  on_activate(
      need_widget(window.form, "xMENUframe.xMENU.xLOGO"),
      [](Widget, void*, void*) { main_about(); }, nullptr);
  j2l_create(window.form);
  xdelay_create();
  xerr_create(window.form);
  xpause_create(window.form);
  create_display_screens(window.form);
  LabelSetString(need_widget(window.form, "xpromptFORM.xpromptPROMPT"), GetSID(kReplyText));
  return result;
}

int XQ_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_SESSION;
  if (command == QT_INIT) return XQ_init(result);
  return command == QT_SESSION ? XQ_session(result) : result;
}

int BK_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_SESSION) return BK_session(result);
  if (command != QT_STARTUP) return result;
  subscription = QT_INIT | QT_SESSION;
  if (const int error = open_block_list()) return error;
  return result;
}

void connect_run_window() {
  RunWindow& run = run_window();
  run.AddCall = [](const char* name, std::function<void()> call) {
    AddCall(name, std::move(call));
  };
  run.busy = [](const char* name, bool on) { on ? WaitOn(name) : WaitOff(name); };
  run.main_fatal = main_fatal;
  run.qt7_idle = [] { qt7_idle(false); };
  run.qt7_up = qt7_up;
  run.show = [](const char* tag) { m_up(window.form, tag); };
  run.take_down = m_down;
  run.x_down = x_down;
  run.xset_func = xset_func;
  run.TextScreen = [](std::string_view text) { TextScreen(text); };
  run.flush_events = FlushAllEvents;
  run.ErrorRecScreen = ErrorRecScreen;
  run.jump2line_entry = jump2line_entry;
  run.EditScreen = EditScreen;
  run.var_initarg = var_initarg;
}

}  // namespace

void connect_execute_window() {
  connect_run_window();
  connect_run_loop();
  connect_block_list();
  connect_display_screens();
  set_hook("XQ_hook", XQ_hook);
  set_hook("BK_hook", BK_hook);
  set_hook("HIST_hook", HIST_hook);
  Upcalls& calls = upcalls();
  calls.x_entry = x_entry;
  calls.append_entry = append_entry;
  calls.HistUpdateUI = HistUpdateUI;
  calls.HIST_reset = [] { HIST_reset(); };
  calls.x_delay = x_delay;
  calls.x_down = x_down;
  calls.edit_program = [] { executeeditor_entry("BLOCK"); };
}

Widget execute_form() { return window.form; }
Widget current_sub_screen() { return window.sub_screen; }

int TextScreen(std::string_view text) {
  text_set(window.text, text);
  XmTextSetInsertionPosition(window.text, XmTextGetLastPosition(window.text));
  return 0;
}

int append_text(std::string_view text) {
  text_append(window.text, text);
  return 0;
}

void x_up(Widget form) {
  const BusyScope busy("x_up");
  if (!XtIsManaged(window.form)) x_show();
  if (form != window.sub_screen) {
    unmanage_sub_screen();
    manage(form, true);
    window.sub_screen = form;
    // The screen takes its room from the text, whose last lines count now.
    XmTextShowPosition(window.text, XmTextGetLastPosition(window.text));
  }
  if (is_recovery_form(form)) {
    xset_func(kPauseButton | kViewButton | kHistoryButton, kViewButton | kHistoryButton);
    SendStatus("x_up", shown_error(), kErrorStatus);
  }
  FlushAllEvents();
  mp(3, "x_up: %s\n", XtName(form));
}

void x_down(const char* tag) {
  const BusyScope busy("x_down");
  mp(3, "x_down: %s\n", tag);
  if (!window.sub_screen) return;
  if (is_recovery_form(window.sub_screen)) {
    constexpr int kWithoutStep = kPauseButton | kViewButton | kHistoryButton;
    xset_func(kWithoutStep, kWithoutStep);
    if (cv()->LearnMode != kIdleMode) SendStatus("x_down", kHasContinued, kPlainStatus);
  }
  unmanage_sub_screen();
}

void x_show() {
  x_down("x_show");
  m_up(window.form, "x_FORM");
}

void xset_func(int mask, int states) {
  for (const FunctionRow& row : kFunctions)
    if (mask & row.bit)
      CmdsSensitiveChild(need_widget(window.form, row.path), window.functions, row.bit,
                         (states & row.bit) && available(row.bit));
}

}  // namespace qt7
