#include "qt7/screens/execute/prompt_screen.h"

#include <Xm/XmAll.h>

#include "qt7/foundation/text.h"
#include "qt7/gui/core/counter_stack.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/texts_lists.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/busy_cursor.h"
#include "qt7/gui/window/help_window.h"
#include "qt7/link/controller.h"
#include "qt7/link/wait_loop.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {
namespace {

enum PromptButton { kHelp = 1, kOkButton = 2 };

constexpr WidgetStyle kParts[] = {
    {"xpromptTEXTframe", "ExecScreen"},
    {"xpromptTEXTframe.xpromptTEXTSW", "ExecScreen"},
    {"xpromptTEXTframe.xpromptTEXTSW.xpromptTEXT", "ExecPrompt", nullptr, kBlack, kWhite},
    {"xpromptPROMPT", "ExecScreen", nullptr, kBlack},
    {"xpromptREPLY", "KeyinField", nullptr, kBlack, kWhite},
    {"xpromptCMDS", "Toolbar"},
    {"xpromptCMDS.xpromptHELP", "Help", "HELP.ICN"},
    {"xpromptCMDS.xpromptOK", "OK", "OK.ICN"},
};

struct PromptForm {
  Widget form = nullptr, text = nullptr, field = nullptr;
  ButtonGroup buttons;
  PromptSetup setup;
  int code = kAsksChoice;
  int key_choice = -1;
  std::string reply;
} screen;

struct StatusForm {
  Widget form = nullptr, text = nullptr;
} status;

int prompt_counter(int event, CounterLevel&);

bool press_ok() {
  if (!accept_reply(screen.setup, screen.code, screen.key_choice, text_value(screen.field),
                    screen.reply)) {
    screen.key_choice = screen.setup.enter_choice;
    bell();
    return true;
  }
  WaitSet("xpromptcmds_ok", 0, true);
  pop_counter(prompt_counter);
  if (screen.setup.take_down) x_down("xpromptcmds_ok");
  return false;
}

void ok_pressed() { run_command(screen.buttons, kOkButton, "xpromptcmds_ok", press_ok); }

void answer_with(int choice) {
  screen.key_choice = choice;
  ok_pressed();
}

int prompt_counter(int event, CounterLevel&) {
  if (event == kNewPosition) return 0;
  if (event == kPrintButton) answer_with(screen.setup.print_choice);
  if (event == kDoneButton) answer_with(screen.setup.done_choice);
  return 1;
}

// In a menu the Escape key is a choice like the jog box's done button.
void key_pressed(Widget, XtPointer, XEvent* event, Boolean*) {
  if (!screen.setup.choices.empty() && XLookupKeysym(&event->xkey, 0) == XK_Escape)
    answer_with(screen.setup.done_choice);
}

}  // namespace

void xprompt_create(Widget execute_form) {
  screen.form = need_widget(execute_form, "xpromptFORM");
  SetLabelFGBG(screen.form, "ExecScreen", 1, kBlack, kGray);
  style_widgets(screen.form, kParts);
  screen.text = need_widget(screen.form, "xpromptTEXTframe.xpromptTEXTSW.xpromptTEXT");
  text_vColor(screen.text, "SBExecPrompt", kGray, kWhite);
  screen.field = need_widget(screen.form, "xpromptREPLY");
  AdjustXmTextColumns("xpromptREPLY", screen.field, 66);
  text_AddFocus(screen.field, nullptr);
  XtAddEventHandler(screen.field, KeyPressMask, False, key_pressed, nullptr);
  const auto ok = [](Widget, void*, void*) { ok_pressed(); };
  on_activate(screen.field, ok, nullptr);
  on_activate(need_widget(screen.form, "xpromptCMDS.xpromptOK"), ok, nullptr);
  const auto help = [](Widget, void*, void*) {
    run_command(screen.buttons, kHelp, "xpromptcmds_help", [] {
      help_entry("XPROMPT");
      return true;
    });
  };
  on_activate(need_widget(screen.form, "xpromptCMDS.xpromptHELP"), help, nullptr);
}

int PromptScreenReply(int code, const PromptSetup& setup, std::string_view text,
                      std::string& reply) {
  screen.setup = setup;
  screen.code = code;
  screen.key_choice = setup.enter_choice;
  screen.reply = reply;
  text_set(screen.text, prompt_text(setup, text));
  text_set(screen.field, "");
  set_counter(prompt_counter, 0, kMeasuringOff, "prompt_counter");
  // A press that comes before the wait has begun would end another one.
  CmdsSensitive(screen.buttons, ~0u, 0);
  x_up(screen.form);
  if (WindowIsViewable(screen.field)) GrabTheFocus(screen.field);
  CmdsSensitive(screen.buttons, ~0u, ~0u);
  const int result = WaitLoop("PromptScreenReply", false);
  reply = screen.reply;
  return result;
}

void PromptScreenClear() {
  const BusyScope busy("PromptScreenReply");
  x_down("PromptScreenClear");
}

void xstatwin_create(Widget execute_form) {
  static constexpr WidgetStyle kStatusParts[] = {
      {"xstatwinTEXTframe", "ExecScreen"},
      {"xstatwinTEXTframe.xstatwinTEXTSW", "ExecScreen"},
      {"xstatwinTEXTframe.xstatwinTEXTSW.xstatwinTEXT", "ExecPrompt", nullptr, kBlack, kWhite},
  };
  status.form = need_widget(execute_form, "xstatwinFORM");
  SetLabelFGBG(status.form, "ExecScreen", 1, kBlack, kGray);
  style_widgets(status.form, kStatusParts);
  status.text = need_widget(status.form, "xstatwinTEXTframe.xstatwinTEXTSW.xstatwinTEXT");
  text_set(status.text, " ");
}

void StatWinDisplay(std::string_view text) {
  text_set(status.text, text);
  x_up(status.form);
}

}  // namespace qt7
