#include "qt7/screens/macro/input_screen.h"

#include <Xm/XmAll.h>

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/interpreter/devices/part_header.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/link/controller.h"
#include "qt7/screens/arguments/argument_screen.h"
#include "qt7/screens/common/state_confirmation.h"
#include "qt7/screens/macro/input_kinds.h"
#include "qt7/screens/measure/hits.h"

namespace qt7 {
namespace {

constexpr int kTitleText = 413;
constexpr int kUsualWidth = 575, kMultiWidth = 775, kScrollBar = 25, kAroundWork = 100;
enum InputButton { kHelpButton = 1, kErrorButton = 4, kOkButton = 8, kEscButton = 16 };

constexpr WidgetRow kParts[] = {
    {"", "ArgScreen", kFrame},
    {"aTITLEframe", "ArgScreenTitle", kPlain},
    {"aTITLEframe.aTITLE", "ArgScreenTitle", kPlain},
    {"aWORKSW", "ArgScreen", kFrame},
    {"aWORKSW.ClipWindow", "ArgScreen", kFrame},
    {"aWORKSW.VertScrollBar", "SBRecallList", kFrame},
    {"*aWORK", "ArgScreen", kFrame},
    {"*aWORK.aRECALLSW", "ArgScreen", kFrame},
    {"*aWORK.aRECALLSW.aRECALL", "RecallList", kPaper},
    {"*aWORK.aMULTIPLESW", "ArgScreen", kFrame},
    {"*aWORK.aMULTIPLESW.aMULTIPLE", "RecallList", kPaper},
    {"*aWORK.aRECALLDATAframe", "RecallInfo", kPlain},
    {"*aWORK.aRECALLDATAframe.aRECALLDATAform.aRECALLDATA", "RecallInfo", kPlain},
    {"*aWORK.aDISPLAYform", "ArgScreen", kFrame},
    {"*aWORK.aDISPLAYform.aDISPLAY", "LLF", kPaper},
    {"*aWORK.aDISPLAYform.aDISPLAYBAR", "SBLLF", {kWhite, kCyan}},
    {"aCMDS", "Toolbar", kFrame},
    {"aCMDS.aHELP", "Help", kAction, "HELP.ICN"},
    {"aCMDS.aERROR", "Errors", kNo},
    {"aCMDS.aOK", "OK", kYes, "OK.ICN"},
    {"aCMDS.aESC", "Escape", kNo, "ESC.ICN"},
};

struct InputScreen {
  Widget shell = nullptr;
  Form form;
  InputPools pools;
  ButtonGroup buttons = {.sensitive = 0};
  bool asks = false;    // and has no answer yet
  int header_wait = 0;  // the level at which a header waits; 0: a macro asks
  int hits_before = 0;  // in the buffer, which belong to others
};
InputScreen screen;

bool may_act() { return screen.buttons.sensitive != 0; }
void let_act(bool on) { CmdsSensitive(screen.buttons, ~0u, on ? ~0u : 0); }

void show_error_text() {
  Widget button = screen.form["aERROR"];
  manage(button, !MI.error.empty() && !screen.header_wait);
  show_fitted(button, MI.error, kFont14);
}

void command(InputButton bit, const char* name, const std::function<void()>& action) {
  run_command(screen.buttons, bit, name, [&] {
    action();
    return screen.asks && IsWidgetTop(screen.shell);
  });
}

void answered() {
  screen.asks = false;
  question_answered();
}

void answer_header(int result) {
  answered();
  end_wait(screen.header_wait, "mc.wait", result);
}

void xinputcmds_ok() {
  command(kOkButton, "xinputcmds_ok", [] {
    if (screen.header_wait) return answer_header(kOk);
    // A reserved variable may refuse its value.
    const int error = MI_get();
    MI.error = error ? explained_error(error) : "";
    show_error_text();
    if (error) return;
    answered();
    me.answered_by_escape = false;
    resume_macro(0);
  });
}

void xinputcmds_esc_cmds(std::string_view answer) {
  if (answer == "esc") return;
  answered();
  pop_macrofile(kErrAborted);
}

void xinputcmds_esc() {
  command(kEscButton, "xinputcmds_esc", [] {
    if (screen.header_wait) return answer_header(kErrAborted);
    const bool confirm = top_frame() && top_frame()->inputConfirm;
    state_entry({GetTextPtr(kText20, kThrowAwayText), kMarkMacro, xinputcmds_esc_cmds,
                 confirm ? kAlwaysAsk : kNeverAsk});
  });
}

// A macro's topic is its file's name.
void xinputcmds_help() {
  command(kHelpButton, "xinputcmds_help", [] {
    const std::string& topic = current_help();
    help_entry(screen.header_wait ? "FILE_PART_" : topic.substr(0, topic.find('.')));
  });
}

// A long error goes with the click on its last page.
void xinputcmds_error() {
  command(kErrorButton, "xinputcmds_error", [] {
    if (page_was_turned(screen.form["aERROR"])) return;
    MI.error.clear();
    show_error_text();
  });
}

bool takes_hits() { return !screen.header_wait && IsGETCOUNTER(); }

// The buffer decides: the word of a touch comes late, when the counters show another place.
void take_touches() {
  for (int hit = screen.hits_before; takes_hits() && hit < NumberToBeReadPB(); ++hit)
    MarkGETCOUNTER(place_of_touch(hit).data());
  while (NumberToBeReadPB() > screen.hits_before && ClearLastHit() == kOk) {
  }
}

int input_counter(int event, CounterLevel&) {
  if (event == kNewHit || takes_hits()) take_touches();
  if (event == kPrintButton || event == kDoneButton) {
    xinputcmds_ok();
    me.answered_by_escape = event == kDoneButton && done_is_escape_key();
  }
  return event != kNewPosition;
}

int counter_mode() { return takes_hits() ? kMeasuringOn : kMeasuringOff; }
void listen_to_machine() { set_counter(input_counter, 0, counter_mode(), "input_counter"); }

void input_up(ScreenEntry&, bool first) {
  if (first) {
    screen.hits_before = NumberToBeReadPB();
    listen_to_machine();
  }
  let_act(screen.asks);
}

void input_down(ScreenEntry&, bool for_good) {
  let_act(false);
  if (!for_good) return;
  screen.asks = false;
  discard_doneresp(true);  // one that is still due would answer the next question
  pop_counter(input_counter);
  MI_unmanage();
}

// What is higher than the screen scrolls.
void show(std::string_view title, int width, int work_height, int height, int y) {
  screen.asks = false;
  let_act(false);
  height = std::min(height, unscaled(usable_height()) - 15);
  XtVaSetValues(screen.form["aWORK"], XmNwidth, scaled(width - kScrollBar), XmNheight,
                scaled(std::max(work_height, 1)), nullptr);
  XtVaSetValues(screen.form.widget(), XmNwidth, scaled(width), XmNheight, scaled(height), nullptr);
  show_fitted(screen.form["aTITLE"], title, kFont18);
  Wt_push({screen.shell, window_cursor(kHandCursor), input_up, input_down, &screen.buttons},
          width == kMultiWidth ? 5 : 100, std::clamp(kLayoutHeight - 8 - height, 0, y), width,
          height);
  // The window stays up from one question to the next, and only some of them take hits.
  if (top_counter().handler == input_counter && top_counter().mode != counter_mode())
    listen_to_machine();
}

void give_focus() {
  Widget field = screen.pools.first_field();
  if (!field) return offer_button(screen.form["aOK"]);
  XmScrollVisible(screen.form["aWORKSW"], field, 0, scaled(kLayoutHeight));
  GrabTheFocus(field);
  select_whole_text(field);
}

void ask(const char* name, std::string_view text) {
  show_error_text();
  screen.asks = true;
  let_act(true);
  journal_question(name, text);
}

int show_entries(bool again, bool keeps_focus) {
  Widget focused = XmGetFocusWidget(screen.form.widget());
  const int y = MI_manage(again);
  const InputEntry* exclusive = exclusive_entry();
  const bool wide = exclusive && exclusive->kind == InputKind::kMulti;
  const int height = y < 250 ? 350 : y < 400 ? y + 175 : 585;
  show(MI.title, wide ? kMultiWidth : kUsualWidth, y, height, y < 400 ? 70 : 35);
  MI_choose();
  // A list that is filled again loses it, to Cancel.
  if (!keeps_focus || !focused || !WindowIsViewable(focused))
    give_focus();
  else
    GrabTheFocus(focused);
  ask("inputscreen", MI.title);
  return kMacroWaits;
}

// The journal shows each field as the template does.
int ask_header_page(std::span<HeaderLine> lines) {
  constexpr int kFieldX = 300, kLetterWidth = 9, kAroundLetters = 20;
  std::vector<Widget> fields;
  std::string asked;
  int y = 0;
  screen.pools.begin();
  for (const HeaderLine& line : lines) {
    const int length = static_cast<int>(line.length);
    screen.pools.prompt(line.prompt, y, kFieldX);
    fields.push_back(
        length ? screen.pools.field(kFieldX, y, "", length, length * kLetterWidth + kAroundLetters)
               : nullptr);
    if (length) asked += line.prompt + std::string(line.length, '@') + '\n';
    y += InputPools::kRow;
  }
  screen.pools.finish();
  screen.header_wait = wait_level() + 1;
  const int height = y < 250 ? 350 : y + kAroundWork;
  show("FILE/PART_HEADER", kUsualWidth, y, height, (570 - height) / 2);
  give_focus();
  ask("HeaderScreenReply", asked);
  const int result = WaitLoop("mc.wait", false);
  screen.asks = false;
  screen.header_wait = 0;
  for (std::size_t i = 0; i < lines.size(); ++i)
    if (fields[i]) lines[i].value = text_value(fields[i]);
  return result;
}

}  // namespace

void MI_init() {
  screen.shell = make_popup_shell("input_SHELL", GetTextPtr(kText20, kTitleText));
  const Form& form = screen.form = Form(screen.shell, "a_FORM", kParts);
  screen.pools.create(form["aWORK"], may_act, xinputcmds_ok);
  input_kinds_create(form, screen.pools, may_act, show_error_text);
  on_press(form["aOK"], xinputcmds_ok);
  on_press(form["aESC"], xinputcmds_esc);
  on_press(form["aHELP"], xinputcmds_help);
  on_press(form["aERROR"], xinputcmds_error);
  on_callback(form["aWORKSW"], XmNtraverseObscuredCallback, [](void* reason) {
    Widget hidden = static_cast<XmTraverseObscuredCallbackStruct*>(reason)->traversal_destination;
    XmScrollVisible(screen.form["aWORKSW"], hidden, 0, scaled(InputPools::kRow));
  });
  XtManageChild(form.widget());
}

int inputscreen_manage() { return show_entries(me.syncState != 0, false); }
int inputscreen_link() { return show_entries(true, true); }

void MI_down() {
  if (screen.shell) widget_pop_with_those_above(screen.shell);
}

int HeaderScreenReply(std::string_view path, std::string& text) {
  const bool was_up = IsPopup(screen.shell);
  const int result = fill_header(path, ask_header_page, text);
  was_up ? void(inputscreen_manage()) : MI_down();
  return result;
}

}  // namespace qt7
