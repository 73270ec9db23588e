#include "qt7/screens/execute/pause_screen.h"

#include <string>

#include "qt7/foundation/log.h"
#include "qt7/gui/core/counter_stack.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/labels.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/help_window.h"
#include "qt7/gui/window/screen_stack.h"
#include "qt7/link/controller.h"
#include "qt7/link/wait_loop.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {
namespace {

enum PauseButton { kHelp = 1, kOkButton = 2 };

constexpr WidgetStyle kParts[] = {
    {"xpauseMSG", "ExecPause", nullptr, kBlack},
    {"xpauseCMDS", "Toolbar"},
    {"xpauseCMDS.xpauseHELP", "Help", "HELP.ICN"},
    {"xpauseCMDS.xpauseOK", "OK", "OK.ICN"},
};

struct PauseForm {
  Widget form = nullptr, message = nullptr, ok = nullptr;
  ButtonGroup buttons;
} screen;

int pause_counter(int event, CounterLevel&);

bool press_ok() {
  pop_counter(pause_counter);
  x_down("xpausecmds_ok");
  WaitSet("xpausecmds_ok", 0, true);
  return false;
}

void ok_pressed() { run_command(screen.buttons, kOkButton, "xpausecmds_ok", press_ok); }

int pause_counter(int event, CounterLevel&) {
  if (event == kNewPosition) return 0;
  if (event == kPrintButton || event == kDoneButton) ok_pressed();
  return 1;
}

}  // namespace

void xpause_create(Widget execute_form) {
  screen.form = need_widget(execute_form, "xpauseFORM");
  SetLabelFGBG(screen.form, "ExecScreen", 1, kBlack, kGray);
  style_widgets(screen.form, kParts);
  screen.message = need_widget(screen.form, "xpauseMSG");
  screen.ok = need_widget(screen.form, "xpauseCMDS.xpauseOK");
  on_activate(
      screen.ok, [](Widget, void*, void*) { ok_pressed(); }, nullptr);
  const auto help = [](Widget, void*, void*) {
    run_command(screen.buttons, kHelp, "xpausecmds_help", [] {
      help_entry("XPAUSE");
      return true;
    });
  };
  on_activate(need_widget(screen.form, "xpauseCMDS.xpauseHELP"), help, nullptr);
}

int PauseScreen(std::string_view text) {
  mp(3, "%s: %s\n", "PauseScreen", std::string(text).c_str());
  LabelSetStringLtoR(screen.message, text);
  // A press that comes before the wait has begun would end another one.
  CmdsSensitive(screen.buttons, ~0u, 0);
  x_up(screen.form);
  widget_warppointer(screen.ok, 20, 20);
  set_counter(pause_counter, 0, kMeasuringOff, "pause_counter");
  CmdsSensitive(screen.buttons, ~0u, ~0u);
  return WaitLoop("PauseScreen", false);
}

}  // namespace qt7
