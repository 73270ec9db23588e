#include "qt7/screens/arguments/argument_screen.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/hook_commands.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/macro_screens.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"
#include "qt7/measure/machine_state.h"
#include "qt7/screens/arguments/field_widgets.h"
#include "qt7/screens/arguments/palette.h"
#include "qt7/screens/common/state_confirmation.h"
#include "qt7/screens/macro/input_pools.h"

namespace qt7 {
namespace {

constexpr int kLeft = 25, kWidth = 580, kScrollBar = 25, kAroundWork = 85, kLeastHeight = 430;
enum ArgumentButton { kEscButton = 1, kHelpButton = 2, kErrorButton = 4, kOkButton = 8 };

constexpr WidgetRow kParts[] = {
    {"", "ArgScreen", kFrame},
    {"argLLFframe", "ArgScreenTitle", kPlain},
    {"argLLFframe.argLLF", "ArgScreenTitle", kPlain},
    {"argWORKSW", "ArgScreen", kFrame},
    {"argWORKSW.ClipWindow", "ArgScreen", kFrame},
    {"argWORKSW.VertScrollBar", "SBKeyinField", kFrame},
    {"*argWORK", "ArgScreen", kFrame},
    {"*argWORK.argTEXTSW", "ArgScreen", kFrame},
    {"*argWORK.argTEXTSW.argTEXT", "KeyinField", kPaper},
    {"argCMDS", "Toolbar", kFrame},
    {"argCMDS.argESC", "Escape", kNo, "ESC.ICN"},
    {"argCMDS.argHELP", "Help", kAction, "HELP.ICN"},
    {"argCMDS.argERROR", "Errors", kNo},
    {"argCMDS.argOK", "OK", kYes, "OK.ICN"},
};

struct ArgumentScreen {
  Widget shell = nullptr;
  Form form;
  FieldWidgets fields;
  ButtonGroup gid = {.sensitive = 0};
  bool asks = false;
  bool on_stack = false;  // else the palettes and menus can be used beside it
  bool corrects = false;  // it came up with errors
  bool shows_errors = false;
};
ArgumentScreen screen;

void let_act(bool on) { CmdsSensitive(screen.gid, ~0u, on ? ~0u : 0); }

void command(ArgumentButton bit, const char* name, void (*action)()) {
  run_command(screen.gid, bit, name, [action] {
    action();
    return screen.asks;
  });
}

// --- Buttons

void arg_esc_cmds(std::string_view answer) {
  if (answer != "esc") give_up_command();
}

void arg_esc() {
  if (AR.where != ARG_AUTO && AR.where != ARG_MACRO) return give_up_command();
  const bool confirms = !top_frame() || top_frame()->inputConfirm;
  const StateMode mode = AR.where == ARG_AUTO ? kAskWhenSaved : confirms ? kAlwaysAsk : kNeverAsk;
  state_entry({GetTextPtr(kText20, kThrowAwayText), kMarkMacro, arg_esc_cmds, mode});
}

void argcmds_esc() { command(kEscButton, "argcmds_esc", arg_esc); }
void argcmds_ok() { command(kOkButton, "argcmds_ok", accept_arguments); }

void argcmds_help() {
  command(kHelpButton, "argcmds_help",
          [] { help_entry(str_cmd_opt(AR.record->major, AR.record->minor)); });
}

void argcmds_err() {
  command(kErrorButton, "argcmds_err",
          [] { screen.fields.show_errors(screen.shows_errors = !screen.shows_errors); });
}

bool ok_starts_machine() { return AR.where == ARG_EXECUTE || moves_at_ok(*AR.record); }

int arg_counter(int event, CounterLevel&) {
  if (event == kDoneButton && done_is_escape_key() && ok_starts_machine())
    argcmds_esc();
  else if (event == kPrintButton || event == kDoneButton)
    argcmds_ok();
  return event != kNewPosition;
}

// --- Coming up and going down

void give_focus(std::size_t place) {
  if (screen.fields.fields().empty()) return GrabTheFocus(screen.form["argOK"]);
  Widget input = screen.fields.focus_widget(place);
  XmScrollVisible(screen.form["argWORKSW"], input, 0, scaled(InputPools::kRow));
  GrabTheFocus(input);
  if (XmIsText(input)) select_whole_text(input);
}

// Return leads from field to field, but a correction is over with it.
void return_pressed(std::size_t place) {
  const bool last = place + 1 == screen.fields.fields().size();
  screen.corrects || last ? argcmds_ok() : give_focus(place + 1);
}

void stop_asking() {
  screen.asks = false;
  let_act(false);
  discard_doneresp(true);  // one that is still due would answer the next question
  pop_counter(arg_counter);
}

// It goes down with its macro too.
void went_down(ScreenEntry&, bool for_good) {
  if (for_good) stop_asking();
}

void arg_popup(int work_height) {
  constexpr int kLowestBottom = 570, kUsualTop = 75;
  const int height =
      std::min(std::max(work_height + kAroundWork, kLeastHeight), unscaled(usable_height()) - 15);
  const int y = std::clamp(kLowestBottom - height, 0, kUsualTop);
  const bool on_stack = AR.where != ARG_PALETTE;
  if (on_stack != screen.on_stack) arg_popdown();
  screen.on_stack = on_stack;
  XtVaSetValues(screen.form["argWORK"], XmNwidth, scaled(kWidth - kScrollBar), XmNheight,
                scaled(work_height) - 2, nullptr);
  for (Widget whole : {screen.form.widget(), screen.shell})
    XtVaSetValues(whole, XmNwidth, scaled(kWidth), XmNheight, scaled(height), nullptr);
  if (on_stack)
    Wt_push({screen.shell, window_cursor(kHandCursor), {}, went_down, &screen.gid}, kLeft, y, -1,
            -1);
  else
    widget_popup(screen.shell, XtGrabNone, kLeft, y);
}

}  // namespace

void AR_init() {
  screen.shell = make_popup_shell("arg_SHELL", "");
  const Form& form = screen.form = Form(screen.shell, "arg_FORM", kParts);
  screen.fields.fd_create(
      form, [] { return screen.gid.sensitive != 0; }, return_pressed);
  on_press(form["argESC"], argcmds_esc);
  on_press(form["argHELP"], argcmds_help);
  on_press(form["argERROR"], argcmds_err);
  on_press(form["argOK"], argcmds_ok);
  on_callback(form["argWORKSW"], XmNtraverseObscuredCallback, [](void* reason) {
    Widget hidden = static_cast<XmTraverseObscuredCallbackStruct*>(reason)->traversal_destination;
    XmScrollVisible(screen.form["argWORKSW"], hidden, 0, scaled(InputPools::kRow));
  });
  XtManageChild(form.widget());
}

int AR_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_ENTER;
  if (command == QT_INIT) AR_init(), var_trans_init();
  if (command == QT_ENTER && IsMacro()) arg_popdown();
  return result;
}

int arg_manage(bool with_errors) {
  const pcd& record = *AR.record;
  let_act(false);  // presses that come while the screen comes up were not meant for it
  if (AR.valid)
    screen.fields.show_changed_values(record);
  else if (const int error = screen.fields.ManageValidFd(record))
    return arg_popdown(), error;
  AR.valid = true;
  screen.corrects = screen.shows_errors = with_errors;
  const std::string title = db_llf(record.major, record.minor);
  const std::string error = with_errors ? explained_error(record.error) : "";
  show_fitted(screen.form["argLLF"], title, kFont18);
  CmdsManageChild(screen.form["argERROR"], screen.gid, kErrorButton, with_errors);
  let_act(false);
  arg_popup(screen.fields.fd_Manage(record, with_errors));
  show_fitted(screen.form["argERROR"], error, kFont14);
  // A macro may have given the first values.
  give_focus(with_errors             ? field_to_correct(record, screen.fields.fields())
             : AR.where == ARG_MACRO ? field_to_fill(record, screen.fields.fields())
                                     : 0);
  (void)set_counter(arg_counter, 0, kMeasuringOff, "arg_counter");
  screen.asks = true;
  let_act(true);
  journal_question("arg_popup", with_errors
                                    ? error + " (" + std::to_string(record.error) + ")\n" + title
                                    : title);
  return kMacroWaits;
}

void arg_popdown() {
  if (!screen.shell || !IsPopup(screen.shell)) return;
  if (screen.on_stack) return widget_pop_with_those_above(screen.shell);
  stop_asking();
  XtPopdown(screen.shell);
}

int pcd_fdget(pcd& record) {
  return AR.valid && &record == AR.record ? screen.fields.pcd_fdget(record) : kOk;
}

void accept_arguments() {
  question_answered();
  const MacroFrame* level = top_frame();
  const int result = arg_ok();
  if (result < 0 && top_frame() == level) pop_macrofile(result);
}

void give_up_command() {
  question_answered();
  arg_popdown();
  if (AR.where == ARG_EXECUTE) return Xarg_down('E');
  if (AR.record->type & kFeatureRecord) (void)StartErrorRecovery(kKeepController);
  if (AR.where == ARG_KEYIN) {
    if (AR.record->error == kOk) AR.record->error = kErrAborted;
    the_macro_screens().keyed_command_done(*AR.record);
  }
  AR.where == ARG_MACRO || AR.where == ARG_AUTO ? resume_macro(kErrAborted)
                                                : void(pop_macrofile(kErrAborted));
}

}  // namespace qt7
