#include "qt7/screens/correct/append_screen.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/execute/ways_on.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/lines_in_force.h"
#include "qt7/screens/run/recovery.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/screens/run/run_window.h"

namespace qt7 {
namespace {

constexpr int kTitle = 760, kRunFirst = 761, kLinesHaveNotRun = 1540, kStartAgainFirst = 1557,
              kLearnAllTheSame = 1541, kInserts = 1571;

constexpr WidgetRow kParts[] = {
    {"", "AppendScreen", kPlain},
    {"xappendTITLE", "AppendScreen", kPlain},
    {"xappendHINT", "AppendScreen", kPlain},
    {"xappendHELP", "Help", kAction, "HELP.ICN"},
    {"xappendRESTART", "DoRestart", kAction, "RESTART.ICN", 640},
    {"xappendRESTARTMSG", "AppendScreen", kPlain},
    {"xappendJUMP2BLOCK", "DoJ2B", kAction, "J2B.ICN", 641},
    {"xappendJUMP2LINE", "DoJ2L", kAction, "J2L.ICN", 1547},
    {"xappendJUMP2LINEMSG", "AppendScreen", kPlain},
    {"xappendEDITBLOCK", "DoEditBlock", kAction, "E2B.ICN", 642},
    {"xappendEDIT", "DoEditText", kAction, "E2L.ICN", 1548},
    {"xappendEDITMSG", "AppendScreen", kPlain},
    {"xappendCONTINUE", "DoContinue", kYes, "CNT_LEARN.ICN", 203},
    {"xappendCONTINUEMSG", "AppendScreen", kPlain},
    {"xappendABORTSUB", "Escape", kNo, "ESC.ICN", 204},
    {"xappendABORTSUBMSG", "AppendScreen", kPlain},
};

constexpr WayRow kButtons[] = {
    {kRecoveryHelp, "xappendHELP", nullptr, 0, "APPEND"},
    {kRecoveryRestart, "xappendRESTART", "xappendRESTARTMSG", 4297, "RESTART"},
    {kRecoveryJumpToBlock, "xappendJUMP2BLOCK"},
    {kRecoveryJumpToLine, "xappendJUMP2LINE", "xappendJUMP2LINEMSG", 4298},
    {kRecoveryEditBlock, "xappendEDITBLOCK"},
    {kRecoveryEditText, "xappendEDIT", "xappendEDITMSG", 4304},
    {kAppendContinue, "xappendCONTINUE", "xappendCONTINUEMSG", 4299},
    {kAppendAbortSub, "xappendABORTSUB", "xappendABORTSUBMSG", 4300, "ABORTSUB"},
};

Form form;
WaysOn ways("AppendScreen", kButtons);

void append_manage(int valid) {
  constexpr int kWithoutPause = kStepButton | kViewButton | kHistoryButton;
  xset_func(kPauseButton | kWithoutPause, kWithoutPause);
  ways.offer(usable_append_buttons(valid));
  const int hint = binsert_on() ? kInserts : kRunFirst;
  show_fitted(form["xappendHINT"], GetTextPtr(kText20, hint), kFont14);
  for (const char* name : {"xappendABORTSUB", "xappendABORTSUBMSG"})
    manage(form[name], SubLevel > 0);
}

// The screen stays, for the calling program.
void abort_subroutine() {
  const int result = CloseSub(kGiveUpLearned);
  cv()->LearnMode = kAppendMode;
  if (result && result != kPassEnds) MsgeWarning("ABORTSUB", explained_error(result));
  append_manage(xq.valid[SubLevel]);
  journal_question("AppendScreen", restart_label());
}

bool lines_above_are_known() {
  const LinesAbove above = lines_above();
  if (above == LinesAbove::kInForce) return true;
  if (above == LinesAbove::kRepeatable && repeat_lines_above() == kOk) return true;
  std::string question;
  for (const int text : {kLinesHaveNotRun, kStartAgainFirst, kLearnAllTheSame})
    question += GetTextPtr(kText20, text) + "\n";
  if (!MsgeConfirm("APPEND", question)) return false;
  const int error = lines_stay_unknown();
  if (error) MsgeWarning("APPEND", explained_error(error));
  return !error;
}

bool may_learn_here() {
  if (!lines_above_are_known()) return false;
  const int error = binsert_on() ? take_planes_above(kBehindEnd) : kOk;
  if (error) MsgeWarning("APPEND", explained_error(error));
  return !error;
}

void AppendScreenCmds(int button) {
  mp(3, "%s: cmd = %d\n", "AppendScreenCmds", button);
  if (button == kAppendAbortSub) return abort_subroutine();
  if (button == kAppendContinue && !may_learn_here()) return;
  ways.question.answer(recovery_action(button));
}

const char* usual_way(int usable) {
  if ((usable & kRecoveryRestart) && lines_above() == LinesAbove::kOnlyByARun)
    return "xappendRESTART";
  return usable & kAppendContinue ? "xappendCONTINUE" : "xappendEDIT";
}

}  // namespace

void AppendScreenCreate() {
  form = x_screen("xappendFORM", kParts);
  show_fitted(form["xappendTITLE"], GetTextPtr(kText20, kTitle), kFont24);
  ways.create(form, "AppendScreenCmds", AppendScreenCmds);
}

int AppendScreen() {
  const int valid = xq.valid[SubLevel];
  mp(3, "%s: xq.err[] = %d\n", "AppendScreen", valid);
  append_manage(valid);
  const int action = ways.question.ask(restart_label(), [valid] {
    x_up(form.widget());
    the_plot_view().MoveDraw();
    GrabTheFocus(form[usual_way(usable_append_buttons(valid))]);
    return 0;
  });
  x_down("AppendScreenCmds");
  return action;
}

}  // namespace qt7
