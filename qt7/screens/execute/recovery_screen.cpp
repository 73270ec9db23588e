#include "qt7/screens/execute/recovery_screen.h"

#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/labels.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/help_window.h"
#include "qt7/gui/window/popups.h"
#include "qt7/link/wait_loop.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/recovery.h"

namespace qt7 {
namespace {

constexpr WidgetStyle kParts[] = {
    {"xerrERRMSG", "Errors", nullptr, kRed},
    {"xerrLLF", "ErrorLLFLine", nullptr, kBlack},
    {"xerrCMDS", "ErrorScreen"},
    {"xerrHELP", "Help", "HELP.ICN"},
    {"xerrCMDS.xerrRESTART", "DoRestart", "RESTART.ICN"},
    {"xerrCMDS.xerrRETRYFEAT", "DoRetry", "RETRY.ICN"},
    {"xerrCMDS.xerrJUMP2BLOCK", "DoJ2B", "J2B.ICN"},
    {"xerrCMDS.xerrJUMP2LINE", "DoJ2L", "J2L.ICN"},
    {"xerrCMDS.xerrEDITBLOCK", "DoEditBlock", "E2B.ICN"},
    {"xerrCMDS.xerrEDIT", "DoEditText", "E2L.ICN"},
    {"xerrCMDS.xerrABORT", "Escape", "ESC.ICN"},
};

struct ButtonRow {
  int bit;
  const char* path;
  const char* label;
  int text_id;
};
constexpr ButtonRow kButtons[] = {
    {kRecoveryHelp, "xerrHELP", nullptr, 0},
    {kRecoveryRestart, "xerrCMDS.xerrRESTART", "xerrCMDS.xerrRESTARTMSG", 4301},
    {kRecoveryRetry, "xerrCMDS.xerrRETRYFEAT", "xerrCMDS.xerrRETRYFEATMSG", 4303},
    {kRecoveryJumpToBlock, "xerrCMDS.xerrJUMP2BLOCK", nullptr, 0},
    {kRecoveryJumpToLine, "xerrCMDS.xerrJUMP2LINE", "xerrCMDS.xerrJUMP2LINEMSG", 4298},
    {kRecoveryEditBlock, "xerrCMDS.xerrEDITBLOCK", nullptr, 0},
    {kRecoveryEditText, "xerrCMDS.xerrEDIT", "xerrCMDS.xerrEDITMSG", 4304},
    {kRecoveryAbort, "xerrCMDS.xerrABORT", "xerrCMDS.xerrABORTMSG", 4305},
};

struct RecoveryScreen {
  Widget form = nullptr, error = nullptr, line = nullptr, restart_text = nullptr;
  ButtonGroup buttons;
  int code = 0;
} screen;

void set_buttons(int usable) {
  for (const ButtonRow& row : kButtons)
    CmdsSensitiveChild(need_widget(screen.form, row.path), screen.buttons, row.bit,
                       usable & row.bit);
}

void err_manage(int valid) {
  mp(3, "%s: valid= %d\n", "err_manage", valid);
  set_buttons(usable_recovery_buttons(valid));
  const std::string text = restart_label();
  mp(3, "x_filenameSet: name=%s, %s\n", "xerrRESTARTMSG", text.c_str());
  LabelSetString(screen.restart_text, text);
}

// Whether the buttons are to act again.
bool press(int button) {
  if (button == kRecoveryHelp) {
    help_entry("XEQ_ERROR");
    return true;
  }
  const std::string question = recovery_question(button);
  const char* title = button == kRecoveryRestart ? "RESTART" : "RETRY";
  if (!question.empty() && !MsgeConfirm(title, question)) return true;
  WaitSet("XerrCmds", recovery_action(button), true);
  x_down("XerrCmds");
  return false;
}

void XerrCmds(Widget, void* data, void*) {
  const int button = static_cast<int>(reinterpret_cast<intptr_t>(data));
  run_command(screen.buttons, button, "XerCmds", [button] { return press(button); });
}

}  // namespace

void xerr_create(Widget execute_form) {
  screen.form = need_widget(execute_form, "xerrFORM");
  SetLabelFGBG(screen.form, "ErrorScreen", 1, kBlack, kGray);
  style_widgets(screen.form, kParts);
  screen.error = need_widget(screen.form, "xerrERRMSG");
  screen.line = need_widget(screen.form, "xerrLLF");
  screen.restart_text = need_widget(screen.form, "xerrCMDS.xerrRESTARTMSG");
  for (const ButtonRow& row : kButtons) {
    on_activate(need_widget(screen.form, row.path), XerrCmds,
                reinterpret_cast<void*>(intptr_t{row.bit}));
    if (!row.label) continue;
    Widget label = need_widget(screen.form, row.label);
    SetLabelFGBG(label, "ErrorScreen", 1, kBlack, kGray);
    LabelSetString(label, GetSID(row.text_id));
  }
}

bool is_recovery_form(Widget form) { return form && form == screen.form; }
int shown_error() { return screen.code; }

int ErrorRecScreen(const Co& co, const std::string& line, int error, int valid) {
  const RecoveryView view = begin_recovery(co, line, error);
  if (error < 0) {
    screen.code = error;
    LabelSetStringLtoR(screen.error, view.error);
  }
  LabelSetString(screen.line, view.line);
  err_manage(valid);
  // A press that comes before the wait has begun would end another one.
  CmdsSensitive(screen.buttons, ~0u, 0);
  x_up(screen.form);
  CmdsSensitive(screen.buttons, ~0u, ~0u);
  return WaitLoop("ErrorRecScreen", false);
}

}  // namespace qt7
