// A line of text that goes before a feature's report, and the devices that get it.
#include <Xm/XmAll.h>

#include <array>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/screens/common/toggles.h"
#include "qt7/screens/results/results_parts.h"

namespace qt7 {
namespace {

constexpr int kTitleText = 415, kDevicesText = 4289;

constexpr WidgetRow kParts[] = {
    {"", "PPVScreen", kPlain},
    {"textTITLE", "PPVTitle", kAction},
    {"textTEXTframe.textTEXTSW", "PPVScreen", kPlain},
    {"textTEXTframe.textTEXTSW.textTEXT", "KeyinField", kPaper},
    {"textFILEframe", "PPVWorkArea", kPlain},
    {"textFILEframe.textFILEform", "PPVWorkArea", kPlain},
    {"textFILEframe.textFILEform.textFILELABEL", "PPVWorkArea", kPlain},
    {"textFILEframe.textFILEform.textFILE", "PPVWorkArea", kPlain},
    {"restextCMDS", "Toolbar", kFrame},
    {"restextCMDS.restextHELP", "Help", kAction, "HELP.ICN"},
    {"restextCMDS.restextOK", "OK", kYes, "OK.ICN"},
};

struct TextScreen {
  Widget shell = nullptr;
  Form form;
  std::array<Widget, kDeviceRows> toggles = {};
};
TextScreen screen;

int restext_counter(int event, CounterLevel&) {
  return offer_to_popup(event, [](JogKey) { ResCmds("cTo"); });
}

void open() {
  ReportChoices& choices = report_choices();
  choices.propose_text_devices();
  for (int row = 0; row < kDeviceRows; ++row) {
    manage(screen.toggles[row], choices.has_report(row));
    if (!choices.has_report(row)) continue;
    LabelSetString(screen.toggles[row], choices.device_of(row).FileDesc);
    XmToggleButtonSetState(screen.toggles[row], choices.device_of(row).TextFlag, False);
  }
  text_set(screen.form["textTEXT"], choices.text);
  set_counter(restext_counter, 0, kMeasuringOff, "restext_counter");
  widget_push(screen.shell, window_cursor(kHandCursor), 75, 120);
  GrabTheFocus(screen.form["textTEXT"]);
  journal_question("restext", "");
}

void close() {
  report_choices().text = text_value(screen.form["textTEXT"]);
  question_answered();
  pop_counter(restext_counter);
  widget_pop_with_those_above(screen.shell);
  set_preview();
}

}  // namespace

void restext_create() {
  const std::string title = GetTextPtr(kText20, kTitleText);
  screen.shell = make_popup_shell("restext_SHELL", title);
  const Form& form = screen.form = Form(screen.shell, "restext_FORM", kParts);
  LabelSetString(form["textTITLE"], title);
  LabelSetString(form["textFILELABEL"], GetSID(kDevicesText));
  text_AddFocus(form["textTEXT"], nullptr);
  on_press(form["textTEXT"], [] { ResCmds("cTo"); });
  for (int row = 0; row < kDeviceRows; ++row)
    screen.toggles[row] =
        add_toggle(form["textFILE"], "textFILE" + std::to_string(row), "PPVWorkArea", "",
                   [row](bool) { ResCmds("cT" + std::to_string(row)); });
  XtManageChild(form.widget());
}

void ResTextCmds(std::string_view command) {
  if (command == "T") return open();
  if (command.empty() || !IsPopup(screen.shell)) return;
  if (command == "o") return close();
  if (command == "H") return void(help_entry("RES_TEXT"));
  if (const int row = command[0] - '0'; row >= 0 && row < kDeviceRows)
    report_choices().device_of(row).TextFlag = XmToggleButtonGetState(screen.toggles[row]);
}

}  // namespace qt7
