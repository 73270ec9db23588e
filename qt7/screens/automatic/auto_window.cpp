#include "qt7/screens/automatic/auto_window.h"

#include <X11/keysym.h>
#include <Xm/XmAll.h>

#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/servo_errors.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"
#include "qt7/link/running_program.h"
#include "qt7/screens/common/readout.h"
#include "qt7/screens/measure/hits.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

constexpr int kAutomaticFeature = 4170, kRequired = 4172, kTaken = 4276;

#define POINTS "autoPOINTSframe.autoPOINTSform"
constexpr WidgetRow kParts[] = {
    {"", "AutoScreen", kFrame},
    {"autoLABEL", "AutoTitle", kAction},
    {"autoPROMPTframe", "AutoInstruction", kPlain},
    {"autoPROMPTframe.autoPROMPT", "AutoInstruction", kPlain},
    {"autoPOINTSframe", "AutoWorkArea", kPlain},
    {POINTS, "AutoWorkArea", kPlain},
    {POINTS ".dispINSTRUCTframe", "AutoInstruction", kPlain},
    {POINTS ".dispINSTRUCTframe.dispINSTRUCT", "AutoInstruction", kPlain},
    {POINTS ".dispTAKENframe", "AutoPointCt", kNotice},
    {POINTS ".dispTAKENframe.dispTAKEN", "AutoPointCt", kNotice},
    {POINTS ".dispREQUIREDframe", "AutoPointCt", kNotice},
    {POINTS ".dispREQUIREDframe.dispREQUIRED", "AutoPointCt", kNotice},
    {POINTS ".dispTAKENLABEL", "AutoWorkArea", kPlain},
    {POINTS ".dispREQUIREDLABEL", "AutoWorkArea", kPlain},
    {"autoCMDS", "Toolbar", kFrame},
    {"autoCMDS.autoESC", "Escape", kNo, "ESC.ICN"},
    {"autoCMDS.autoPAUSE", "AutoPAUSE", kAction, "SM_PAUSE.ICN", 630},
    {"autoCMDS.autoHELP", "Help", kAction, "HELP.ICN"},
    {"autoCMDS.autoAUTOOFF", "AutoAUTOOFF", kAction, "AUTOOFF.ICN", 1300},
    {"autoCMDS.autoDOARG", "AutoDOARG", kAction, "ARGS.ICN", 1301},
    {"autoCMDS.autoMOVE", "AutoAUTOOFF", kAction, "MEAS_MOVE.ICN", 1404},
    {"autoCMDS.autoCLEAR", "AutoCLEAR", kAction, "MEAS_CLEAR.ICN", 650, 651},
    {"autoCMDS.autoRANDOM", "AutoRANDOM", kAction, "MEAS_HIT.ICN", 653},
    {"autoCMDS.autoOK", "OK", kYes, "OK.ICN"},
    {"autoCMDS.autoNOEXEC", "AutoNOEXEC", kAction, "EXEC_NO.ICN", 1302, 1303},
    {"autoCMDS.autoEXEC", "AutoEXEC", kYes, "EXEC_YES.ICN", 607, 1304},
};
#undef POINTS

constexpr struct {
  AutoButton bit;
  const char* name;
} kButtons[] = {
    {kAutoEsc, "autoESC"},       {kAutoPause, "autoPAUSE"},     {kAutoHelp, "autoHELP"},
    {kAutoOff, "autoAUTOOFF"},   {kAutoArguments, "autoDOARG"}, {kAutoClear, "autoCLEAR"},
    {kAutoRandom, "autoRANDOM"}, {kAutoOk, "autoOK"},           {kAutoNoExec, "autoNOEXEC"},
    {kAutoExec, "autoEXEC"},     {kAutoMove, "autoMOVE"}};

struct AutoWindow {
  Widget shell = nullptr;
  Form form;
  ButtonGroup gid = {.managed = 0, .sensitive = 0};
  AutoMode mode = {};
  bool asks = false;
};
AutoWindow screen;

void show_buttons(uint32_t buttons) {
  for (const auto& [bit, name] : kButtons) manage(screen.form[name], buttons & bit);
  const bool acts = screen.gid.sensitive != 0;
  screen.gid = {buttons, acts ? buttons : 0};
}

void let_act() {
  CmdsSensitive(screen.gid, ~0u, ~0u);
  const AutoMode& mode = screen.mode;
  journal_question(mode.name,
                   mode.counts ? format_text("%d of %d", PointsRequested, EE.required) : mode.text);
}

bool stays_up(AutoButton pressed) { return pressed & (kAutoClear | kAutoRandom | kAutoMove); }

void AutoCmds(uint32_t bit) {
  const auto pressed = static_cast<AutoButton>(bit);
  if (!CmdsIsSensitive(screen.gid, pressed)) return;
  run_command(screen.gid, pressed, "AutoCmds", [pressed] {
    if (!stays_up(pressed)) question_answered(!screen.mode.moves);
    pressed == kAutoHelp ? void(help_entry("AUTOELEM")) : screen.mode.act(pressed);
    return screen.asks;
  });
  if (screen.asks && stays_up(pressed)) let_act();
}

// The machine takes no hits until its error has been seen. One that ends a move or a run is theirs.
void show_machine_error(int code) {
  if (!screen.asks || screen.mode.moves || the_running_program().ProgramRuns()) return;
  show_servo_error(code);
  if (screen.asks && screen.gid.sensitive) let_act();
}

int auto_counter(int event, CounterLevel&) {
  if (event < 0) show_machine_error(event);
  // A touch is in the hit buffer whatever the buttons are doing.
  const bool touched = screen.mode.counts ? has_new_touches() : event == kNewHit;
  if (touched && screen.asks && (screen.mode.buttons & kAutoHit)) {
    const BusyScope busy("auto_counter");  // a typed line waits until the hit's command is written
    screen.mode.act(kAutoHit);
    if (screen.asks && screen.gid.sensitive) let_act();
  }
  const bool by_escape = event == kDoneButton && done_is_escape_key() && screen.mode.escape_key;
  const uint32_t ways_on = screen.gid.managed & (kAutoOk | kAutoExec);
  if (event == kPrintButton && !ways_on) AutoCmds(screen.gid.managed & kAutoMove);
  if ((event == kPrintButton || event == kDoneButton) && !by_escape) AutoCmds(ways_on);
  return event != kNewPosition;  // the readout of the screen below follows the probe
}

// It can't wait for its turn as DONE, which doesn't come while the machine moves.
bool take_escape(KeySym key) {
  if (key != XK_Escape || !screen.mode.escape_key) return false;
  AutoCmds(screen.mode.escape_key);
  return true;
}

void went_down(ScreenEntry&, bool for_good) {
  if (!for_good) return;
  screen.asks = false;
  screen.gid.sensitive = 0;
  discard_doneresp(true);
  pop_counter(auto_counter);
  if (const auto lost = std::exchange(screen.mode.lost, nullptr)) lost();
}

void show_title(const std::string& of_shell, const std::string& of_label) {
  XtVaSetValues(screen.shell, XmNtitle, of_shell.c_str(), nullptr);
  show_fitted(screen.form["autoLABEL"], of_label, kFont24);
}

}  // namespace

void auto_create() {
  screen.shell = make_popup_shell("auto_SHELL", "");
  const Form& form = screen.form = Form(screen.shell, "auto_FORM", kParts);
  LabelSetString(form["dispTAKENLABEL"], GetSID(kTaken));
  LabelSetString(form["dispREQUIREDLABEL"], GetSID(kRequired));
  for (const auto& button : kButtons)
    on_press(form[button.name], [&button] { AutoCmds(button.bit); });
  divert_keys(screen.shell, take_escape);
  XtManageChild(form.widget());
}

void auto_title(const pcd& record) {
  show_title(record.type & kAutomaticElement ? GetSID(kAutomaticFeature) : db_major(record.major),
             is_labelled(record) ? varlate_get(record, 0) : db_llf(record.major, record.minor));
}

void auto_title(const std::string& title) { show_title(title, title); }

int auto_popup(const AutoMode& mode) {
  screen.asks = false;
  screen.gid.sensitive = 0;  // presses that come while the screen comes up were not meant for it
  screen.mode = mode;
  manage(screen.form["autoPOINTSframe"], mode.counts);
  manage(screen.form["autoPROMPTframe"], !mode.counts);
  auto_text(mode.text);
  show_buttons(mode.buttons);
  auto_disppoints();
  Wt_push({screen.shell, window_cursor(kHandCursor), {}, went_down, &screen.gid}, 90, 207, -1, -1);
  if (const int error = set_counter(auto_counter, 0, mode.hits, "auto_counter"))
    return auto_down(), error;
  if (mode.moves) {
    // Return stops the machine as the Escape key does.
    if (mode.buttons & kAutoEsc) GrabTheFocus(screen.form["autoESC"]);
    widget_ungrab_top(mode.name);
  } else if (mode.buttons & kAutoExec || mode.escape_key) {
    offer_no_button(screen.form.widget());
  } else if (mode.buttons & kAutoOk) {
    offer_button(screen.form["autoOK"]);
  } else {
    GrabTheFocus(screen.form["autoPOINTSform"]);
  }
  question_came_up();
  screen.asks = true;
  let_act();
  return kMacroWaits;
}

void auto_text(const std::string& text) {
  show_fitted(screen.form[screen.mode.counts ? "dispINSTRUCT" : "autoPROMPT"], text, kFont24);
}

void auto_down() {
  screen.mode.lost = nullptr;
  if (screen.shell) widget_pop_with_those_above(screen.shell);
}

int auto_disppoints() {
  if (!screen.mode.counts) return kOk;
  show_hit_count(screen.form["dispTAKEN"], PointsRequested);
  show_hit_count(screen.form["dispREQUIRED"], EE.required);
  const bool enough = PointsRequested >= EE.required;
  const bool ok_appears = enough && !(screen.gid.managed & kAutoOk);
  const uint32_t in_front_of_hits = screen.mode.buttons & kAutoMove;
  show_buttons((screen.mode.buttons & ~kAutoMove) |
               (PointsRequested > 0 ? +kAutoClear : in_front_of_hits) | (enough ? +kAutoOk : 0u));
  if (ok_appears) GrabTheFocus(screen.form["autoOK"]);
  return kOk;
}

}  // namespace qt7
