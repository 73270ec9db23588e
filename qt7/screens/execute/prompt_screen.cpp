#include "qt7/screens/execute/prompt_screen.h"

#include <Xm/XmAll.h>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {
namespace {

constexpr const char* kName = "PromptScreenReply";
constexpr int kReplyText = 4313;
constexpr std::size_t kShortText = 160;
enum PromptButton { kHelp = 1, kOkButton = 2 };

constexpr WidgetRow kParts[] = {
    {"", "ExecScreen", kPlain},
    {"xpromptTEXTframe", "ExecScreen", kPlain},
    {"xpromptTEXTframe.xpromptTEXTSW", "ExecScreen", kPlain},
    {"xpromptTEXTframe.xpromptTEXTSW.xpromptTEXT", "ExecPrompt", kPaper},
    {"xpromptPROMPT", "ExecScreen", kPlain},
    {"xpromptREFUSED", "ExecRefused", kPlain},
    {"xpromptREPLY", "KeyinField", kPaper},
    {"xpromptCMDS", "Toolbar", kFrame},
    {"xpromptCMDS.xpromptHELP", "Help", kAction, "HELP.ICN"},
    {"xpromptCMDS.xpromptOK", "OK", kYes, "OK.ICN"},
};

constexpr WidgetRow kStatusParts[] = {
    {"", "ExecScreen", kPlain},
    {"xstatwinTEXTframe", "ExecScreen", kPlain},
    {"xstatwinTEXTframe.xstatwinTEXTSW", "ExecScreen", kPlain},
    {"xstatwinTEXTframe.xstatwinTEXTSW.xstatwinTEXT", "ExecPrompt", kPaper},
};

struct PromptForm {
  Form form;
  PromptSetup setup;
  int code = kAsksChoice;
  std::string text, reply;
} screen;
Question question(kName);
Form status;

// key_choice: what an empty reply chooses.
void xpromptcmds_ok(int key_choice) {
  const std::string typed = text_value(screen.form["xpromptREPLY"]);
  if (accept_reply(screen.setup, screen.code, key_choice, typed, screen.reply))
    return question.answer(0);
  bell();
  LabelSetString(screen.form["xpromptREFUSED"], what_to_reply(screen.code));
  GrabTheFocus(screen.form["xpromptREPLY"]);
  journal_question(kName, screen.text);
}

Question::Action ok_with(int PromptSetup::*choice) {
  return question.command(kOkButton, "xpromptcmds_ok",
                          [choice] { xpromptcmds_ok(screen.setup.*choice); });
}

// In a menu the Escape key is a choice like the jog box's done button.
void key_pressed(Widget, XtPointer, XEvent* event, Boolean*) {
  if (!screen.setup.choices.empty() && XLookupKeysym(&event->xkey, 0) == XK_Escape)
    question.done_key();
}

}  // namespace

void xprompt_create() {
  const Form& form = screen.form = x_screen("xpromptFORM", kParts);
  text_vColor(form["xpromptTEXT"], "SBExecPrompt", kGray, kWhite);
  hide_needless_bars(form["xpromptTEXT"]);
  LabelSetString(form["xpromptPROMPT"], GetSID(kReplyText));
  Widget field = form["xpromptREPLY"];
  AdjustXmTextColumns("xpromptREPLY", field, 66);
  text_AddFocus(field, nullptr);
  XtAddEventHandler(field, KeyPressMask, False, key_pressed, nullptr);
  on_press(field, ok_with(&PromptSetup::enter_choice));
  on_press(form["xpromptOK"], ok_with(&PromptSetup::enter_choice));
  question.print_key = ok_with(&PromptSetup::print_choice);
  question.done_key = ok_with(&PromptSetup::done_choice);
  on_press(form["xpromptHELP"], question.help(kHelp, "xpromptcmds_help", "XPROMPT"));
}

int PromptScreenReply(int code, const PromptSetup& setup, std::string_view text,
                      std::string& reply) {
  screen.setup = setup;
  screen.code = code;
  screen.text = prompt_text(setup, text);
  // Menus and long texts may be laid out in 80 columns.
  const bool is_short = setup.choices.empty() && screen.text.size() <= kShortText;
  set_font(screen.form["xpromptTEXT"], is_short ? kFont24 : kFixed14);
  text_set(screen.form["xpromptTEXT"], screen.text);
  const int result = question.ask(screen.text, [] {
    x_up(screen.form.widget());
    text_set(screen.form["xpromptREPLY"], "");
    LabelSetString(screen.form["xpromptREFUSED"], "");
    GrabTheFocus(screen.form["xpromptREPLY"]);
    return 0;
  });
  if (result == 0) reply = screen.reply;
  if (result || setup.take_down) x_down("xpromptcmds_ok");
  return result;
}

void PromptScreenClear() {
  const BusyScope busy(kName);
  x_down("PromptScreenClear");
}

void xstatwin_create() {
  status = x_screen("xstatwinFORM", kStatusParts);
  text_vColor(status["xstatwinTEXT"], "SBExecPrompt", kGray, kWhite);
  text_hColor(status["xstatwinTEXT"], "SBExecPrompt", kGray, kWhite);
  hide_needless_bars(status["xstatwinTEXT"]);
  text_set(status["xstatwinTEXT"], " ");
}

void StatWinDisplay(std::string_view text) {
  journal_text(text);
  text_set(status["xstatwinTEXT"], text);
  x_up(status.widget());
}

}  // namespace qt7
