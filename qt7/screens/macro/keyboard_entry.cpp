#include "qt7/screens/macro/keyboard_entry.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/command_hints.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/nearest_names.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/macro/input_pools.h"
#include "qt7/screens/macro/map_label.h"
#include "qt7/screens/macro/pages.h"

namespace qt7 {
namespace {

constexpr int kCommandText = 1206, kLongLineText = 1201, kTypedTooEarly = 1221;
constexpr int kRunAndWrite =
    kParseLine | kExecute | kCallHandler | kWriteCommand | kBuildViewBlocks;

constexpr WidgetRow kParts[] = {
    {"", "MainWindow", kFrame},
    {"keyCMDSLABEL", "KeyCmdLabel", kFrame},
    {"keyCMDSframe.keyCMDSLISTSW", "MainWindow", kFrame},
    {"keyCMDSframe.keyCMDSLISTSW.keyCMDSLIST", "KeyCmdOptList", kPaper},
    {"keyOPTSLABEL", "KeyCmdLabel", kFrame},
    {"keyOPTSframe.keyOPTSform", "MainWindow", kFrame},
    {"keyOPTSframe.keyOPTSform.keyOPTSCPY", "KeyCopy", kAction, "CTB.ICN", 1208, 1209},
    {"keyOPTSframe.keyOPTSform.keyOPTSOK", "KeyExecute", kYes, "EO.ICN", 1210, 1211},
    {"keyOPTSframe.keyOPTSform.keyOPTSLISTSW", "MainWindow", kFrame},
    {"keyOPTSframe.keyOPTSform.keyOPTSLISTSW.keyOPTSLIST", "KeyCmdOptList", kPaper},
    {"keySTATUS", "MainWindow", kFrame},
    {"keySTATUS.keySTATUSUNIT", "KeyStatusPBsON", kAction},
    {"keySTATUS.keySTATUSMODE", "KeyStatusPBsON", kAction},
    {"keySTATUS.keySTATUSTIP", "KeyStatusPBsON", kAction},
    {"keySTATUS.keySTATUSTOOL", "KeyStatusPBsON", kAction},
    {"keySTATUS.keySTATUSWKPL", "KeyStatusPBsOFF", kFrame},
    {"keySTATUS.keystatusunit", "KeyStatusLabels", kFrame},
    {"keySTATUS.keystatusmode", "KeyStatusLabels", kFrame},
    {"keySTATUS.keystatustip", "KeyStatusLabels", kFrame},
    {"keySTATUS.keystatustool", "KeyStatusLabels", kFrame},
    {"keySTATUS.keystatuswkpl", "KeyStatusLabels", kFrame},
    {"keyIN", "KeyinField", kPaper},
    {"keyOK", "KeyEnter", kYes, "EB.ICN", 1212, 1213},
    {"keyERROR", "Errors", kNo},
    {"keyINSERT", "BlockInsert", {kBlack, kYellow}, "BLOCKMOVER_INSERT.ICN", 623},
    {"keyKEY", "MainKey", kAction, "C_MODE.ICN", 1214},
};

// Each shows a reserved variable; a button proposes the command that changes it.
struct StatusRow {
  const char *part, *caption;
  int text;
  const char* variable;
  int command = 0;
  int32_t option = 0;
};
constexpr StatusRow kStatus[] = {
    {"keySTATUSUNIT", "keystatusunit", 4294, "%UNITS", cmd::kUnits, op::kUnitsMm},
    {"keySTATUSMODE", "keystatusmode", 4295, "%MODE", cmd::kSetup, op::kSetupMeasurement},
    {"keySTATUSTIP", "keystatustip", 4296, "%PROBE_NAME", cmd::kQualify, op::kQualifyTip},
    {"keySTATUSTOOL", "keystatustool", 4324, "%TOOL_NAME", cmd::kTool, op::kToolChange},
    {"keySTATUSWKPL", "keystatuswkpl", 4314, "%STD_PLANE"}};

struct KeyboardEntry {
  Form form;
  std::vector<MapLabel> status;
  std::vector<std::string> commands, options;
  int key_major = -1;
  int32_t key_minor = -1;
  bool busy = false, answered = false;
  bool at_work = false;  // on the typed line
};
KeyboardEntry key;

bool is_offered(const StatusRow& row) {
  return row.command != cmd::kTool || IntConf(setting::kToolRack);
}

// --- The lists

std::size_t show_in_list(const char* list, const std::vector<std::string>& names,
                         const std::string& name) {
  const auto found = std::ranges::find(names, name);
  const std::size_t place = found == names.end() ? 0 : found - names.begin();
  ListSelectPos(key.form[list], static_cast<int>(place) + 1, false);
  return place;
}

void choose_option(std::size_t place) {
  key.key_minor = place < key.options.size() ? db_minorid(key.key_major, key.options[place]) : -1;
  arm_activate(db_Option(key.key_major, key.key_minor));
}

void pos_opts_list(int command, int32_t option) {
  LabelSetString(key.form["keyOPTSLABEL"], db_major(command));
  if (std::exchange(key.key_major, command) != command) {
    key.options = db_minorlist(command, kInKeyboardList);
    ListAddItems(key.form["keyOPTSLIST"], key.options, 0);
  }
  choose_option(show_in_list("keyOPTSLIST", key.options, db_minor(command, option)));
}

void PosCmdOpt(int command, int32_t option) {
  const std::size_t place = show_in_list("keyCMDSLIST", key.commands, db_major(command));
  if (place < key.commands.size()) pos_opts_list(db_majorid(key.commands[place]), option);
}

std::size_t place_in(void* reason) {
  return static_cast<XmListCallbackStruct*>(reason)->item_position - 1;
}

// --- The line

// Blanks inside quotes belong to a text.
std::string packed(std::string_view line) {
  std::string text;
  bool quoted = false;
  for (const char c : line) {
    if (c == '"' && !text.ends_with('\\')) quoted = !quoted;
    if (c != '\n' && (quoted || c != ' ')) text += c;
  }
  return text;
}

void show_status(std::string_view text, bool is_error) {
  Widget status = key.form["keyERROR"];
  SetLabelFGBG(status, is_error ? "Errors" : "MainWindow", kReplaceLabel, kBlack, kGray);
  show_fitted(status, text, kFont14);
}

int learn_parsed_command(int command) {
  const Co co = gm->co;
  const CatalogueOption* option = db_Option(command, co.comm_opt_num);
  if (option && !(option->flags[3] & kMayBeKeyedIn)) return kErrNotKeyed;
  var_initarg(command, co.comm_opt_num, true);
  int result = pcd_new(*D1, command, co.comm_opt_num, kOneShot,
                       state_with_arguments(co.comm_opt_num, co.num_args_act));
  if (result == kOk) result = pcd_cocpy(*D1, co, kOk);
  if (result == kErrTooManyArguments) (void)check_room(*D1, co.num_args_act, result);
  if (result == kOk) result = put_jump_label(*D1, co.Label);
  if (result == kOk) result = arg_entry(*D1, ARG_KEYIN, command == cmd::kText ? "manage" : "ok");
  if (result < 0) pop_macrofile(kErrAborted);  // the error is shown here, not in a popup
  return result;
}

// The field shows the former line again. Half of the next one would stand in it, or a Return make
// the same move once more.
bool next_line_is_typed_ahead() {
  if (!std::exchange(key.at_work, false)) return false;
  FilterEvents(KeyPressMask | KeyReleaseMask, true);
  return is_typed_ahead();
}

void TextInOk() {
  key.at_work = true;
  forget_typing();
  const std::string line = text_value(key.form["keyIN"]);
  forget_explanation();
  show_status("", false);  // that of the last line isn't true of this one, which may ask first
  if (StripLeading(line).empty()) return KeyInSetString(nullptr, kErrNothingTyped);
  if (line.size() > kLongestMacroLine) {
    set_explanation(kErrTooLong, GetTextPtr(kText20, kLongLineText));
    return KeyInSetString(nullptr, kErrTooLong);
  }
  gm->line = line;
  int result = TestFatal(GuiInter(kParseLine));
  ResetContinuation();  // the lines of a text are typed on the argument screen
  int command = gm->result;
  int32_t option = gm->co.comm_opt_num;
  if (result == kOk && !IsCmdInDB(option))
    return KeyInSetString(nullptr, TestFatal(GuiInter(kRunAndWrite)));
  if (result == kOk || result == kErrAwaitsMoreLines) result = learn_parsed_command(command);
  if (result >= 0) return;
  KeyInSetString(nullptr, result);
  if (command < 0 || result == kErrNoOption) proximate_cmds_opts(line, command, option);
  if (command >= 0) PosCmdOpt(command, option);
}

void OptsListCpy() {
  pcd record;
  const int error = pcd_new(record, key.key_major, key.key_minor, kPower, kUnderControl);
  KeyInSetString(error ? nullptr : &record, error);
  GrabTheFocus(key.form["keyIN"]);
}

void OptsListArg() {
  OptsListCpy();
  TextInOk();
}

void StatusCmds(const StatusRow& row) {
  if (!is_offered(row)) return;
  PosCmdOpt(row.command, row.command == cmd::kUnits && cv()->inch ? op::kUnitsInch : row.option);
  OptsListCpy();
}

// Return reaches the line also while the last command is still at work.
void once(void (*action)()) {
  if (key.busy && !key.answered) return;
  // The next line waits until the command that has been answered is written.
  if (IsWaitOn()) return RemoveCall("KeyCmds"), AddCall("KeyCmds", [action] { once(action); });
  key.busy = true;
  key.answered = false;
  const BusyScope busy("KeyCmds");
  action();
  key.busy = false;
}

}  // namespace

void key_create() {
  key = {};
  const Form& form = key.form = Form(main_part("keyFORM"), kParts);
  for (const char* list : {"keyCMDSLIST", "keyOPTSLIST"}) {
    list_vFatter(form[list]);
    list_vColor(form[list], "SBKeyList", kCyan, kGray);
  }
  key.status.clear();
  for (const StatusRow& row : kStatus) {
    key.status.push_back(mapLabelNew(form[row.part], row.variable, [&row](const std::string& name) {
      return is_offered(row) ? vartab_map(name) : "";
    }));
    LabelSetString(form[row.caption], GetSID(row.text));
    if (row.command) on_press(form[row.part], [&row] { StatusCmds(row); });
  }
  LabelSetString(form["keyCMDSLABEL"], GetTextPtr(kText20, kCommandText));
  text_AddFocus(form["keyIN"], nullptr);
  on_press(form["keyIN"], [] { once(TextInOk); });
  on_press(form["keyOK"], [] { once(TextInOk); });
  on_press(form["keyOPTSCPY"], OptsListCpy);
  on_press(form["keyOPTSOK"], [] { once(OptsListArg); });
  on_callback(form["keyCMDSLIST"], XmNbrowseSelectionCallback,
              [](void* reason) { pos_opts_list(db_majorid(key.commands[place_in(reason)]), 0); });
  on_callback(form["keyOPTSLIST"], XmNbrowseSelectionCallback,
              [](void* reason) { choose_option(place_in(reason)); });
  on_callback(form["keyOPTSLIST"], XmNdefaultActionCallback, [](void* reason) {
    choose_option(place_in(reason));
    once(OptsListArg);
  });
  key.commands = db_majorlist(kInKeyboardList);
  ListAddItems(form["keyCMDSLIST"], key.commands, 0);
}

void keyboard_switch(bool to_other) {
  if (p_is('K') == to_other) {
    if (!restore_page()) p_down("keyboard_switch");
    return;
  }
  give_up_frames();  // of a macro that still waits; a typed line doesn't count in its units
  p_up(key.form.widget());
  if (key.key_major < 0) PosCmdOpt(-1, 0);
  key_set();
  KeyInSetString(nullptr, kOk);
  GrabTheFocus(key.form["keyIN"]);
}

void KeyInSetString(const pcd* record, int error) {
  const bool typed_ahead = next_line_is_typed_ahead();
  std::string line;
  if (record && !typed_ahead) (void)pcd_llf(*record, line);
  Widget entry = key.form["keyIN"];
  if (record || !error || typed_ahead) text_set(entry, packed(line));
  XmTextSetInsertionPosition(entry, XmTextGetLastPosition(entry));
  std::string status = error ? explained_error(error) : "OK";
  if (typed_ahead) {
    status += "\n" + GetTextPtr(kText20, kTypedTooEarly);
    question_came_up();  // the rest of what is being typed doesn't count either
  }
  show_status(status, error || typed_ahead);
  key.answered = true;
  XmProcessTraversal(entry, XmTRAVERSE_CURRENT);  // a screen that went may have left it elsewhere
  journal_question("keyboard", status);
}

void show_keyed_command(const pcd& record) {
  KeyInSetString(&record, record.error);
  if (record.error == kOk) select_whole_text(key.form["keyIN"]);
}

void focus_keyed_line() {
  if (p_is('K')) GrabTheFocus(key.form["keyIN"]);
}

void key_set() {
  for (MapLabel& label : key.status) label.refresh();
  for (const StatusRow& row : kStatus) {
    Widget part = key.form[row.part];
    if (row.command)
      SetLabelFGBG(part, is_offered(row) ? "KeyStatusPBsON" : "KeyStatusPBsOFF", kReplaceLabel,
                   kWhite, kBlue);
  }
}

}  // namespace qt7
