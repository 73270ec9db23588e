#include "qt7/screens/correct/step_screen.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/link/controller.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/correct/step_settings.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/step_rules.h"
#include "qt7/store/program/line_writer.h"

namespace qt7 {
namespace {

constexpr int kWaitsText = 300, kRunsText = 307, kModifyTexts = 358, kChangeText = 393,
              kInsertText = 394;
constexpr std::size_t kAskedLetters = 40;
constexpr int kMostShownInsertions = 3;
constexpr uint32_t kAnyButton = 1;

constexpr WidgetRow kParts[] = {
    {"", "StepScreen", kPlain},
    {"xstepTITLE", "StepScreen", kPlain},
    {"xstepCURRCOMMAND", "StepScreen", kPlain},
    {"xstepNEXTCOMMAND", "StepScreen", kPlain},
    {"xstepLISTframe", "StepScreen", kPlain},
    {"xstepLISTframe.xstepLISTSW", "StepScreen", kPlain},
    {"xstepLISTframe.xstepLISTSW.xstepLIST", "LLF", kPaper},
    {"xstepMODIFYLABEL", "StepScreen", kPlain},
    {"xstepMODIFY_All", "StepScreenPB", kAction},
    {"xstepMODIFY_Default", "StepScreenPB", kAction},
    {"xstepMODIFY_No", "StepScreenPB", kAction},
    {"xstepMODIFY_Delete", "StepScreenPB", kAction},
    {"xstepINSERTLABEL", "StepScreen", kPlain},
    {"xstepINSERTHINT", "StepScreen", kPlain},
    {"xstepINSERTKEYIN", "KeyinField", kPaper},
    {"xstepINSERTLISTframe", "RecallList", kPaper},
    {"xstepINSERTLISTframe.xstepINSERTLISTSW", "StepScreen", kPlain},
    {"xstepINSERTLISTframe.xstepINSERTLISTSW.xstepINSERTLIST", "RecallList", kPaper},
    {"xstepCMDS", "Toolbar", kFrame},
    {"xstepCMDS.xstepCONTROLLABEL", "Toolbar", kFrame},
    {"xstepCMDS.xstepCONTROL_Error", "Escape", kNo, "ESC.ICN", 764},
    {"xstepCMDS.xstepHELP", "Help", kAction, "HELP.ICN"},
    {"xstepCMDS.xstepCONTROL_Append", "StepScreenPB", kAction, "APPEND.ICN", 765, 766},
    {"xstepCMDS.xstepCONTROL_Continue", "OK", kYes, "OK.ICN", 767},
};

// choice: what a button answers. shown: the offer without which a part is hidden.
constexpr int kNoChoice = -1;
constexpr struct {
  const char* name;
  int text;
  bool StepOffers::*shown = nullptr;
  int choice = kNoChoice;
} kWords[] = {
    {"xstepCURRCOMMAND", 762},
    {"xstepNEXTCOMMAND", 763},
    {"xstepCONTROLLABEL", 768},
    {"xstepMODIFYLABEL", 769, &StepOffers::change},
    {"xstepMODIFY_All", 770, &StepOffers::modify, StepChoice::kRelearnCleared},
    {"xstepMODIFY_Default", 771, &StepOffers::modify, StepChoice::kRelearnNew},
    {"xstepMODIFY_No", 772, &StepOffers::modify, StepChoice::kRelearn},
    {"xstepMODIFY_Delete", 773, &StepOffers::change, StepChoice::kDelete},
    {"xstepINSERTLABEL", 774, &StepOffers::change},
    {"xstepINSERTHINT", 775, &StepOffers::change},
    {"xstepINSERTKEYIN", 0, &StepOffers::change},
    {"xstepINSERTLISTframe", 0, &StepOffers::change},
    {"xstepCONTROL_Append", 0, &StepOffers::append},
};

struct StepScreen {
  Form form;
  Widget icon = nullptr;
  std::string CoStr;  // the command that waits
  std::vector<std::string> insertions;
  bool StepIsUp = false, StepReset = true;
  bool shows_stepping = false;  // the icon
} screen;
Question question("xstep_up");

std::string text(int number) { return GetTextPtr(kText20, number); }

void show_title(int number) { show_fitted(screen.form["xstepTITLE"], text(number), kFont18); }

void show_icon() {
  const bool on = is_stepping();
  if (!screen.icon || on == std::exchange(screen.shows_stepping, on)) return;
  const Look look = on ? kYes : kAction;
  SetPixmapFGBG(screen.icon, on ? "ExecStepON" : "ExecStepOFF", "SM_STATUS.ICN", kIconStandard,
                look.foreground, look.background);
}

void STEP_reset(const char* who) {
  mp(3, "STEP_reset: %s\n", who);
  screen.StepReset = false;
  reset_step_settings();
  screen.insertions = step_insert_list();
  Widget list = screen.form["xstepINSERTLIST"];
  ListDeleteItems(list);
  ListAddItems(list, screen.insertions, 0);
  const int rows = std::clamp(static_cast<int>(screen.insertions.size()), 1, kMostShownInsertions);
  XtVaSetValues(list, XmNvisibleItemCount, rows, nullptr);
}

bool confirmed(const char* help, int question_text, const std::string& subject) {
  return !step_asks_first() || MsgeConfirm(help, text(question_text) + "\n\n" + subject + "\n");
}

// After a change the program stops again at once.
void answer_change(int choice) {
  SSM.stops |= kStopOnce;
  question.answer(choice);
}

void STEP_Modify(int choice) {
  const int what = kModifyTexts + choice - StepChoice::kRelearnCleared;
  const std::size_t first = std::min(screen.CoStr.find_first_not_of(' '), screen.CoStr.size());
  if (choice == StepChoice::kDelete
          ? confirmed("STEPCHANGE", what, screen.CoStr.substr(first, kAskedLetters))
          : confirmed("STEPCHANGE", kChangeText, text(what)))
    answer_change(choice);
}

void STEP_Insert(const std::string& line) {
  if (line.find_first_not_of(' ') == line.npos) return;
  int error = check_step_insertion(line);
  if (!error && confirmed("STEPINSERT", kInsertText, line)) {
    error = prepare_step_insertion(line);
    if (!error) return answer_change(StepChoice::kInsert);
  }
  if (error) MsgeWarning("STEPINSERT", GetError(error) + "\n\n" + line);
  text_set(screen.form["xstepINSERTKEYIN"], "");
}

Question::Action STEP_act(const char* tag, Question::Action action) {
  return question.command(kAnyButton, "STEP_act", [tag, action = std::move(action)] {
    mp(3, "%s: Button Pressed - %s\n", "STEP_act", tag);
    action();
  });
}

Question::Action STEP_Control(const char* tag, int answer) {
  return STEP_act(tag, [answer] { question.answer(answer); });
}

void show_commands(const Co& co, std::string_view next) {
  const StepOffers offers = step_offers(co);
  for (const auto& row : kWords)
    if (row.shown) manage(screen.form[row.name], offers.*row.shown);
  manage(screen.form["xstepCONTROLLABEL"], !without_controller());  // that the machine may move
  show_step_settings(offers.change);
  Widget list = screen.form["xstepLIST"];
  ListDeleteItems(list);
  ListAddItems(list, std::vector{screen.CoStr, std::string(next)}, 0);
  ListSelectPos(list, 1, false);
  text_set(screen.form["xstepINSERTKEYIN"], "");
  show_title(kWaitsText);
  show_icon();
  x_up(screen.form.widget());
  offer_button(screen.form["xstepCONTROL_Continue"]);
  if (offers.change) GrabTheFocus(screen.form["xstepINSERTKEYIN"]);
}

// From one stop to the next the screen stays, so that it doesn't flicker.
void xstep_down(int answer) {
  screen.StepIsUp = false;
  show_icon();
  const bool goes_on =
      answer == StepChoice::kRun || answer == StepChoice::kDelete || answer == StepChoice::kInsert;
  goes_on&& stops_at_next_command() ? show_title(kRunsText) : x_down("xstep_down");
}

void create_insert_parts(const Form& form) {
  Widget field = form["xstepINSERTKEYIN"], list = form["xstepINSERTLIST"];
  text_AddFocus(field, nullptr);
  on_press(field, STEP_act("IK", [field] { STEP_Insert(text_value(field)); }));
  list_vColor(list, "SBRecallList", kGray, kWhite);
  on_callback(list, XmNdefaultActionCallback, [](void* reason) {
    const int item = static_cast<XmListCallbackStruct*>(reason)->item_position;
    if (item >= 1 && item <= std::ssize(screen.insertions))
      STEP_act("IL", [item] { STEP_Insert(screen.insertions[item - 1]); })();
  });
}

}  // namespace

void xstep_create() {
  const Form& form = screen.form = x_screen("xstepFORM", kParts);
  for (const auto& row : kWords) {
    if (row.text) show_fitted(form[row.name], text(row.text), kFont14);
    if (row.choice != kNoChoice)
      on_press(form[row.name], STEP_act(row.name, [&row] { STEP_Modify(row.choice); }));
  }
  question.print_key = STEP_Control("C0", StepChoice::kRun);
  question.done_key = STEP_act("DONE", [] { STEP_toggle("step_counter", kStepSwitch); });
  on_press(form["xstepCONTROL_Continue"], question.print_key);
  on_press(form["xstepCONTROL_Error"], STEP_Control("C1", kErrAborted));
  on_press(form["xstepCONTROL_Append"], STEP_Control("C2", StepChoice::kAppend));
  on_press(form["xstepHELP"], question.help(kAnyButton, "STEP_act", "STEP"));
  if (Widget bar = XtNameToWidget(form["xstepLISTSW"], "HorScrollBar")) {
    XtVaSetValues(bar, XmNheight, scaled(15), nullptr);
    SetLabelFGBG(bar, "SBLLF", kAddLabel, kGray, kWhite);
  }
  create_insert_parts(form);
  create_step_settings(form.widget());
}

int xstep_up(const char* title, const Co& co, std::string_view next) {
  if (screen.StepReset) STEP_reset(title);
  BuildFullCmd(co, screen.CoStr);
  const int answer = question.ask(screen.CoStr + "\n" + std::string(next), [&] {
    show_commands(co, next);
    screen.StepIsUp = true;
    return 0;
  });
  xstep_down(answer);
  return answer;
}

void STEP_SaveStepIcon(Widget button) { screen.icon = button; }

void STEP_toggle(const char* who, int how) {
  mp(3, "STEP_toggle: %s, %d\n", who, how);
  switch_stepping(how, screen.StepIsUp);
  if (screen.StepIsUp) show_stop_classes();
  show_icon();
}

void STEP_resetUI(const char*) { screen.StepReset = true; }

}  // namespace qt7
