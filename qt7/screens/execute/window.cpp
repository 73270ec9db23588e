#include "qt7/screens/execute/window.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/modes.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/link/server/events.h"
#include "qt7/screens/blocks/block_screens.h"
#include "qt7/screens/correct/append_screen.h"
#include "qt7/screens/correct/option_screen.h"
#include "qt7/screens/correct/step_screen.h"
#include "qt7/screens/execute/delay_window.h"
#include "qt7/screens/execute/display_screens.h"
#include "qt7/screens/execute/editor.h"
#include "qt7/screens/execute/history_window.h"
#include "qt7/screens/execute/jump_screen.h"
#include "qt7/screens/execute/pause_screen.h"
#include "qt7/screens/execute/recovery_screen.h"
#include "qt7/screens/execute/text_area.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/command_history.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/entries.h"
#include "qt7/screens/run/run_loop.h"
#include "qt7/screens/run/run_window.h"
#include "qt7/screens/run/step_rules.h"

namespace qt7 {
namespace {

constexpr WidgetRow kParts[] = {
    {"", "ExecScreen", kPlain},
    {"xMENUframe", "MainMenuBar", kFrame},
    {"xMENUframe.xMENU", "MainMenuBar", kFrame},
    {"xMENUframe.xMENU.xLOGO", "TKLogo", kAction, "LOGO.ICN"},
    {"xMENUframe.xMENU.xUSERABORT", "ExecPausePB", kAction, "SM_PAUSE.ICN", 630, 631},
    {"xMENUframe.xMENU.xSTATUS", "ExecStepOFF", kAction, "SM_STATUS.ICN", 632, 633},
    {"xMENUframe.xMENU.xVIEW", "ExecViewPB", kAction, "VIEWBLOCK.ICN", 634, 635},
    {"xMENUframe.xMENU.xHISTORY", "ExecHistoryPB", kAction, "HISTORY.ICN", 636, 637},
    {"xMENUframe.xMENU.xHELP", "Help", kAction, "HELP.ICN"},
    {"xMENUframe.xMENU.xHINT", "BarHint", kPlain},
    {"xTEXTframe", "ExecScreen", kPlain},
    {"xTEXTframe.xTEXTSW", "ExecScreen", kPlain},
    {"xTEXTframe.xTEXTSW.xTEXT", "ExecText", kPaper},
    {"xSCREENform", "ExecScreen", kPlain},
};

constexpr int kHowToEnd = 638;

struct FunctionRow {
  int bit;
  const char* name;
};
constexpr FunctionRow kFunctions[] = {{kPauseButton, "xUSERABORT"},
                                      {kStepButton, "xSTATUS"},
                                      {kViewButton, "xVIEW"},
                                      {kHistoryButton, "xHISTORY"}};

struct ExecuteWindow {
  Form parts;
  Widget form = nullptr;
  Widget sub_screen = nullptr;
  std::map<Widget, int> least_heights;  // of the sub-screens, as their layouts say
  ButtonGroup functions;
} window;

bool available(int function) { return function != kViewButton || !IsBlockEmpty(); }

void act(int function) {
  switch (function) {
    case kPauseButton:  // the running interpreter finds it at its next look
      WaitSet("xfunccmds_pause", kAskPause, false);
      return;
    case kStepButton:
      return STEP_toggle("xfunccmds_status", kStepSwitch);
    case kViewButton:
      the_corrections().block_entry("view", "xfunccmds_view()");
      return;
    case kHistoryButton:
      return HIST_toggle("xfunccmds_history");
  }
  fatal("self: illegal cmd");
}

void FuncCmds(int function) {
  run_command(window.functions, function, "FuncCmds", [function] {
    act(function);
    return true;
  });
}

int height_of(Widget widget) {
  Dimension height = 0;
  XtVaGetValues(widget, XmNheight, &height, nullptr);
  return height;
}

void unmanage_sub_screen() {
  if (window.sub_screen) manage(window.sub_screen, false);
  window.sub_screen = nullptr;
  x_share_room();
}

// Those that are made with the window.
constexpr void (*kScreens[])() = {
    AppendScreenCreate, j2l_create,  create_display_screens, xstep_create,
    xdelay_create,      xerr_create, xpause_create,          xopt_create,
};

int XQ_init(int result) {
  const Form& parts = window.parts = Form(main_part("xFORM"), kParts);
  window.form = parts.widget();
  name_module_form(ModuleForm::kExecute, window.form);
  text_area_create(parts["xTEXT"]);
  for (const FunctionRow& row : kFunctions)
    on_press(parts[row.name], [&row] { FuncCmds(row.bit); });
  STEP_SaveStepIcon(parts["xSTATUS"]);
  on_press(parts["xLOGO"], main_about);
  on_press(parts["xHELP"], [] { help_entry("EXECUTE"); });
  for (const auto create : kScreens) create();
  return result;
}

int XQ_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_SESSION;
  if (command == QT_INIT) return XQ_init(result);
  return command == QT_SESSION ? XQ_session(result) : result;
}

}  // namespace

void register_execute_hooks() {
  set_hook("XQ_hook", XQ_hook);
  set_hook("HIST_hook", HIST_hook);
  register_block_screens();
}

Form x_screen(const char* name, std::span<const WidgetRow> parts) {
  const Form form(window.parts["xSCREENform"], name, parts);
  window.least_heights[form.widget()] = height_of(form.widget());
  return form;
}

void x_share_room() {
  int height = 1;
  if (window.sub_screen) {
    const int room = height_of(window.form) - height_of(window.parts["xMENUframe"]);
    height =
        std::min(std::max(room - height_of_text(), window.least_heights[window.sub_screen]), room);
  }
  XtVaSetValues(window.parts["xSCREENform"], XmNheight, std::max(height, 1), nullptr);
}

Widget execute_form() { return window.form; }
Widget current_sub_screen() { return window.sub_screen; }

void x_up(Widget form) {
  const BusyScope busy("x_up");
  if (!XtIsManaged(window.form)) x_show();
  if (form != window.sub_screen) {
    manage(std::exchange(window.sub_screen, form), false);
    manage(form, true);
  }
  show_end_of_text();
  x_share_room();
  show_end_of_text();  // the screen takes its room from the text, whose last lines count now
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
    if (!xq.terminated) SendStatus("x_down", kHasContinued, kPlainStatus);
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
      CmdsSensitiveChild(window.parts[row.name], window.functions, row.bit,
                         (states & row.bit) && available(row.bit));
  if (mask & kPauseButton)  // the hint names that button
    show_fitted(window.parts["xHINT"], states & kPauseButton ? GetTextPtr(kText20, kHowToEnd) : "",
                kFont12);
}

}  // namespace qt7
