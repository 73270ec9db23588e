#include "qt7/screens/execute/recovery_screen.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/screens/execute/ways_on.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/recovery.h"

namespace qt7 {
namespace {

constexpr WidgetRow kParts[] = {
    {"", "ErrorScreen", kPlain},
    {"xerrERRMSG", "Errors", kNo},
    {"xerrLLF", "ErrorLLFLine", kPaper},
    {"xerrHELP", "Help", kAction, "HELP.ICN"},
    {"xerrCMDS", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrRESTART", "DoRestart", kAction, "RESTART.ICN", 640},
    {"xerrCMDS.xerrRESTARTMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrRETRYFEAT", "DoRetry", kAction, "RETRY.ICN", 207},
    {"xerrCMDS.xerrRETRYFEATMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrJUMP2BLOCK", "DoJ2B", kAction, "J2B.ICN", 641},
    {"xerrCMDS.xerrJUMP2LINE", "DoJ2L", kAction, "J2L.ICN", 1547},
    {"xerrCMDS.xerrJUMP2LINEMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrEDITBLOCK", "DoEditBlock", kAction, "E2B.ICN", 642},
    {"xerrCMDS.xerrEDIT", "DoEditText", kAction, "E2L.ICN", 1548},
    {"xerrCMDS.xerrEDITMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrABORT", "Escape", kNo, "ESC.ICN", 209},
    {"xerrCMDS.xerrABORTMSG", "ErrorScreen", kPlain},
};

constexpr WayRow kButtons[] = {
    {kRecoveryHelp, "xerrHELP", nullptr, 0, "XEQ_ERROR"},
    {kRecoveryRestart, "xerrRESTART", "xerrRESTARTMSG", 4301, "RESTART"},
    {kRecoveryRetry, "xerrRETRYFEAT", "xerrRETRYFEATMSG", 4303, "RETRY"},
    {kRecoveryJumpToBlock, "xerrJUMP2BLOCK"},
    {kRecoveryJumpToLine, "xerrJUMP2LINE", "xerrJUMP2LINEMSG", 4298},
    {kRecoveryEditBlock, "xerrEDITBLOCK"},
    {kRecoveryEditText, "xerrEDIT", "xerrEDITMSG", 4304},
    {kRecoveryAbort, "xerrABORT", "xerrABORTMSG", 4305},
};

Form form;
WaysOn ways("ErrorRecScreen", kButtons);
int error_code = 0;

// Return is often pressed unread, so it gets a way on that asks before the machine moves.
Widget usual_button(int valid) {
  const int usable = usable_recovery_buttons(valid);
  return form[usable & kRecoveryRetry        ? "xerrRETRYFEAT"
              : usable & kRecoveryJumpToLine ? "xerrJUMP2LINE"
                                             : "xerrABORT"];
}

void err_manage(int valid) {
  mp(3, "%s: valid= %d\n", "err_manage", valid);
  ways.offer(usable_recovery_buttons(valid));
}

}  // namespace

void xerr_create() {
  form = x_screen("xerrFORM", kParts);
  ways.create(form, "XerCmds", [](int button) { ways.question.answer(recovery_action(button)); });
}

bool is_recovery_form(Widget shown) { return shown && shown == form.widget(); }
int shown_error() { return error_code; }

int ErrorRecScreen(const Co& co, const std::string& line, int error, int valid) {
  const RecoveryView view = begin_recovery(co, line, error);
  if (error < 0) {
    error_code = error;
    show_fitted(form["xerrERRMSG"], view.error, kFontBig);
  }
  const std::string failed = line_place(co) + view.line;
  show_fitted(form["xerrLLF"], failed, kFixed18);
  err_manage(valid);
  const int action = ways.question.ask(view.error + "\n" + failed, [valid] {
    x_up(form.widget());
    GrabTheFocus(usual_button(valid));
    return 0;
  });
  x_down("XerrCmds");
  if (action != kErrAborted) try_link_again();
  return action;
}

}  // namespace qt7
