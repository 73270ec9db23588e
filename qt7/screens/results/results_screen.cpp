#include "qt7/screens/results/results_screen.h"

#include <Xm/XmAll.h>

#include <array>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/screens/common/state_confirmation.h"
#include "qt7/screens/results/results_parts.h"
#include "qt7/screens/results/rules/output_preview.h"
#include "qt7/screens/results/rules/result_lines.h"

namespace qt7 {
namespace {

constexpr int kThrowAwayText = 227, kNameText = 376, kPrintIsNo = 1633;
constexpr int32_t kScreenIsUp = 0x1, kHandlesCommand = 0x40;  // bits of excl

constexpr WidgetRow kParts[] = {
    {"", "PPVScreen", kPlain},
    {"resTITLEframe", "PPVTitle", kAction},
    {"resTITLEframe.resTITLE", "PPVTitle", kAction},
    {"resLABELprompt", "PPVScreen", kPlain},
    {"resLABEL", "KeyinField", kPaper},
    {"resMEASframe", "PPVResults", kPlain},
    {"resMEASframe.resMEAS", "PPVResults", kPlain},
    {"resFORMERRframe", "PPVResults", kPlain},
    {"resFORMERRframe.resFORMERR", "PPVResults", kPlain},
    {"resFILEframe", "PPVWorkArea", kPlain},
    {"resFILEframe.resFILE", "PPVWorkArea", kPlain},
    {"resWORK", "PPVView", kPaper},
    {"resWORK.resVIEWSW", "PPVScreen", kPlain},
    {"resWORK.resVIEWSW.resVIEW", "PPVView", kPaper},
    {"resCMDS", "Toolbar", kFrame},
    {"resCMDS.resESC", "Escape", kNo, "ESC.ICN"},
    {"resCMDS.resHELP", "Help", kAction, "HELP.ICN"},
    {"resCMDS.resCOUNTER", "PPVCommand", kAction, "R_COUNTERS.ICN", 373},
    {"resCMDS.resTEXT", "PPVCommand", kAction, "R_TEXT.ICN", 187},
    {"resCMDS.resNOMINAL", "PPVCommand", kAction, "R_TOL.ICN", 374},
    {"resCMDS.resREPEAT", "PPVCommand", kAction, "REPEAT.ICN", 384, 375},
    {"resCMDS.resOK", "OK", kYes, "OK.ICN"},
};
constexpr const char* kFormErrorNames[] = {"formerrFORM", "formerrMIN", "formerrMAX",
                                           "formerrSDEV"};

struct ResultsScreen {
  Form form;
  std::array<Widget, 9> values = {};
  std::array<Widget, 4> form_errors = {};
  pcd* record = nullptr;
  bool asks = false;
};
ResultsScreen screen;

void set_excl(int32_t bit, bool on) { excl.set(on ? excl | bit : excl & ~bit); }

void show_results() {
  const ReportChoices& choices = report_choices();
  const Form& form = screen.form;
  const std::string name = choices.feature.name.str();
  const bool renames = can_be_renamed(*screen.record);
  show_fitted(form["resTITLE"], command_text(cmd::kReport, op::kReportFeature) + ' ' + name,
              kFont24);
  XtVaSetValues(form["resTITLEframe"], XmNrightPosition, renames ? 60 : 100, nullptr);
  for (const char* part : {"resLABEL", "resLABELprompt"}) manage(form[part], renames);
  text_set(form["resLABEL"], name);

  const ResultLines lines = result_lines(choices);
  for (std::size_t i = 0; i < screen.values.size(); ++i)
    LabelSetString(screen.values[i], lines.values[i]);
  for (std::size_t i = 0; i < screen.form_errors.size(); ++i)
    LabelSetString(screen.form_errors[i], lines.form_errors[i]);
  manage(form["resFORMERRframe"], choices.has_position());
  const bool outside = form_error_limit > 0 && lines.form_error_mm > form_error_limit;
  SetLabelFGBG(screen.form_errors[0], outside ? "PPVFormOUT" : "PPVFormIN", kReplaceLabel,
               outside ? kWhite : kBlack, outside ? kRed : kGray);
}

int res_counter(int event, CounterLevel&) {
  return offer_to_popup(event, [](JogKey key) { ResCmds(key == JogKey::kPrint ? "cR" : "cO"); });
}

void take_down() {
  screen.asks = false;
  set_excl(kScreenIsUp, false);
  pop_counter(res_counter);
  if (m_is('R')) m_down("PRINT PREVIEW");
}

// "No" stays from one feature to the next, so it may never have been meant for this one.
void offer_report() {
  ReportChoices& choices = report_choices();
  if (choices.confirmed == AxisFlags{} || choices.is_reported()) return;
  const std::string question = choices.feature.name.str() + ' ' + GetTextPtr(kText20, kPrintIsNo);
  if (MsgeConfirm("RESULTS", question)) choices.report_on_all_rows();
}

void res_ok(bool repeat) {
  if (Widget name = screen.form["resLABEL"]; XtIsManaged(name))
    if (const int error = rename_feature(report_choices(), *screen.record, text_value(name))) {
      if (error != kErrAborted) show_error(error);
      GrabTheFocus(name);
      return set_preview();
    }
  offer_report();
  if (repeat) set_repeat(true);
  question_answered();
  const int result = OutputPreview(report_choices());
  if (result < 0) RestorePreview("res_ok");
  resume_macro(result);  // first, so that no click reaches the page that comes back
  take_down();
}

void preview_signoff(std::string_view answer) {
  if (answer == "esc") return set_preview();
  RestorePreview("preview_signoff");
  take_down();
  abort_macrofile(kErrAborted);
}

void res_esc() {
  state_entry({GetTextPtr(kText20, kThrowAwayText), kMarkMacro, preview_signoff, kAlwaysAsk});
}

void res_cmds(std::string_view command) {
  const char letter = command.empty() ? '\0' : command[0];
  if (letter == 'L') return tolerance_cmds(command.substr(1));
  if (letter == 'T') return ResTextCmds(command.substr(1));
  if (letter == 'C') the_learn_screens().CN_on();
  if (letter == 'H') help_entry("RESULTS");
  if (letter == 'E') res_esc();
  if (letter == 'O' || letter == 'R') res_ok(letter == 'R');
}

void tolerance_help(std::string_view) { help_entry("TOLERANCES"); }

constexpr struct {
  char letter;
  void (*handler)(std::string_view);
} kHandlers[] = {{'c', res_cmds},    {'F', fileCmds}, {'a', axesCmds},
                 {'f', formatCmds},  {'m', modeCmds}, {'o', outputCmds},
                 {'s', stdplanCmds}, {'t', tolCmds},  {'H', tolerance_help}};

// What is saved at a flush must hold the reports' commands, which a later hook runs.
int PP_hook(int32_t command, int result, int32_t& subscription) {
  constexpr int32_t kEndings = QT_LEAVE | QT_CLEAR | QT_ENDSESSION;
  if (command == QT_STARTUP) subscription = QT_ENTER | QT_FLUSH | kEndings;
  if (command == QT_FLUSH)
    add_hook_callback(QT_FLUSH, "PP_enter", [](int32_t, int flushed) { return PP_enter(flushed); });
  if (command & (QT_FLUSH | QT_LEAVE | QT_CLEAR)) {
    if (result < 0) RestorePreview("PP_hook");  // some of the discarded commands have run
    result == kOk&& command != QT_CLEAR ? note_written_commands() : note_discarded_commands();
  }
  if ((command & kEndings) && screen.asks) take_down();
  return command == QT_ENTER ? PP_enter(result) : result;
}

}  // namespace

ReportChoices& report_choices() {
  static ReportChoices choices;
  return choices;
}

// Also tells whoever follows the journal that the screen's buttons act again.
void set_preview() {
  std::string report;
  if (const int error = report_choices().preview(report)) report = explained_error(error);
  manage(screen.form["resWORK"], report_choices().has_report(0));
  text_set(screen.form["resVIEW"], report);
  if (screen.asks && Wt_num() == 0) journal_question("res_entry", report);
}

void ResCmds(std::string_view command) {
  if (!screen.asks || command.empty() || (excl & kHandlesCommand)) return;
  const BusyScope busy("ResCmds");
  set_excl(kHandlesCommand, true);
  for (const auto& [letter, handler] : kHandlers)
    if (letter == command[0]) handler(command.substr(1));
  set_excl(kHandlesCommand, false);
}

void results_button_pressed(Widget, void* command, void*) {
  ResCmds(static_cast<const char*>(command));
}

int res_before(pcd& record) {
  const BusyScope busy("res_before");
  if (const int error = report_choices().begin(record)) return error;
  screen.record = &record;
  show_results();
  show_device_rows();
  return kOk;
}

int res_after() {
  set_counter(res_counter, 0, kMeasuringOff, "res_counter");
  set_excl(kScreenIsUp, true);
  m_up(screen.form.widget(), "PRINT PREVIEW");
  offer_button(screen.form["resOK"]);
  screen.asks = true;
  set_preview();
  return kMacroWaits;
}

int res_entry(pcd& record) {
  const int error = res_before(record);
  return error ? error : res_after();
}

void res_create() {
  screen = {};
  const Form& form = screen.form = Form(main_part("mFORM"), "resFORM", kParts);
  name_module_form(ModuleForm::kResults, form.widget());
  LabelSetString(form["resLABELprompt"], GetTextPtr(kText20, kNameText));
  text_AddFocus(form["resLABEL"], nullptr);
  on_press(form["resLABEL"], [] { GrabTheFocus(screen.form["resOK"]); });
  for (int i = 0; i < 9; ++i) {
    constexpr int kEdges[] = {0, 31, 62, 100};  // the angle has its unit behind it
    screen.values[i] = make_label(form["resMEAS"], "resMEAS" + std::to_string(i), "PPVResults");
    set_font(screen.values[i], kFixed14);
    put_in(screen.values[i], {kEdges[i % 3], 2 + i / 3 * 32, kEdges[i % 3 + 1], 34 + i / 3 * 32});
  }
  for (int i = 0; i < 4; ++i) {
    screen.form_errors[i] = make_label(form["resFORMERR"], kFormErrorNames[i], "PPVFormIN");
    set_font(screen.form_errors[i], kFixed14);
    put_in(screen.form_errors[i], {0, 25 * i, 100, 25 * (i + 1)});
  }
  device_rows_create(form["resFILE"]);
  text_vColor(form["resVIEW"], "SBPPVView", kGray, kWhite);
  text_hColor(form["resVIEW"], "SBPPVView", kGray, kWhite);
  hide_needless_bars(form["resVIEW"]);
  restext_create();
  tol_create();
}

void register_results_screen() {
  set_hook("PP_hook", PP_hook);
  set_interface_callback("ResCmds", results_button_pressed);
  add_screen("res_create", res_create);
}

}  // namespace qt7
