#include "qt7/screens/macro/recall_screen.h"

#include <Xm/XmAll.h>

#include <array>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"
#include "qt7/screens/macro/name_list_view.h"

namespace qt7 {
namespace {

constexpr int kTitleText = 414, kLocatorText = 1219;
constexpr int kLocators = 10, kLocatorSize = 46, kBarHeight = 56;

constexpr WidgetRow kParts[] = {
    {"", "RecallScreen", kFrame},
    {"recallLABEL", "RecallTitle", kPlain},
    {"recallDATAframe", "RecallInfo", kPlain},
    {"recallDATAframe.recallDATAform.recallDATA", "RecallInfo", kPlain},
    {"recallLISTSW", "RecallScreen", kFrame},
    {"recallLISTSW.recallLIST", "RecallList", kPaper},
    {"recallCMDS", "Toolbar", kFrame},
    {"recallCMDS.recallLOCATOR", "Toolbar", kFrame},
    {"recallCMDS.recallESC", "Escape", kNo, "ESC.ICN"},
    {"recallCMDS.recallOK", "OK", kYes, "OK.ICN"},
};

// For measured features, CAD tables and CAD features.
constexpr const char* icon_recall[3][kLocators] = {
    {"R_POINT.ICN", "R_LINE.ICN", "R_PLANE.ICN", "R_CIRCLE.ICN", "R_SPHERE.ICN", "R_CYLINDER.ICN",
     "R_CONE.ICN", "R_SLOT.ICN", "R_OTHER.ICN"},
    {"R_PTLINE.ICN", "R_PTTEXT.ICN", "R_PTDIM.ICN", "R_PTFCB.ICN", "R_PTLAYER.ICN", "R_PTBLOCK.ICN",
     "R_PTVIEW.ICN", "R_PFTEXT.ICN", "R_PFDIM.ICN", "R_PFFCB.ICN"},
    {"R_POINT.ICN", "R_LINE.ICN", "R_PLANE.ICN", "R_PFARC.ICN", "R_SPHERE.ICN", "R_CYLINDER.ICN",
     "R_CONE.ICN", "R_SLOT.ICN", "R_PFPOLYL.ICN"}};

struct RecallScreen {
  Widget shell = nullptr;
  Form form;
  NameListView names;
  std::array<Widget, kLocators> locators = {};
  std::array<int, kLocators> locatoridx = {};  // -1: the list has none of that kind
  RecallAnswer answer;                         // none: the screen is down
};
RecallScreen screen;

void close(bool ok) {
  const RecallAnswer answer = std::exchange(screen.answer, {});
  if (!answer) return;
  const BusyScope busy("recallcmds");
  question_answered();
  const std::vector<std::string> chosen = screen.names.chosen();
  widget_pop_with_those_above(screen.shell);
  ok && !chosen.empty() ? answer("ok", chosen[0]) : answer("esc", "");
}

int recall_counter(int event, CounterLevel&) {
  if (event == kPrintButton || event == kDoneButton) close(true);
  return event != kNewPosition;
}

// It goes down with its macro too, and then nobody waits for an answer.
void went_down(ScreenEntry&, bool for_good) {
  if (!for_good) return;
  pop_counter(recall_counter);
  screen.answer = {};
}

void locator_manage(const NameList& list) {
  const bool shown = list.kind >= 1 && list.kind <= 3;
  manage(screen.form["recallLOCATOR"], shown);
  XtVaSetValues(screen.form["recallCMDS"], XmNheight,
                scaled(kBarHeight + (shown ? kLocatorSize + 4 : 0)), nullptr);
  for (int i = 0; shown && i < kLocators; ++i) {
    const char* icon = icon_recall[list.kind - 1][i];
    screen.locatoridx[i] = icon ? list.group_starts[(list.kind - 1) * kLocators + i] : -1;
    const bool has = screen.locatoridx[i] >= 0;
    SetPixmapFGBG(screen.locators[i], has ? "LocatorON" : "LocatorOFF", has ? icon : "BLANK.ICN",
                  kIconStandard, kWhite, has ? kBlue : kGray);
  }
}

void create_locator(int i) {
  const std::string name = "recallLOC" + std::to_string(i);
  Widget button = screen.locators[i] = XtVaCreateManagedWidget(
      name.c_str(), xmPushButtonWidgetClass, screen.form["recallLOCATOR"], XmNmarginWidth, 0,
      XmNmarginHeight, 0, XmNtraversalOn, False, XmNhighlightThickness, 0, nullptr);
  place(button, i * (kLocatorSize + 2), 0, kLocatorSize, kLocatorSize);
  set_tool_tip(button, GetTextPtr(kText20, kLocatorText));
  on_press(button, [i] {
    if (screen.locatoridx[i] >= 0) screen.names.choose(screen.locatoridx[i]);
  });
}

}  // namespace

void recall_create() {
  screen = {};
  screen.shell = make_popup_shell("recall_SHELL", GetTextPtr(kText20, kTitleText));
  const Form& form = screen.form = Form(screen.shell, "recall_FORM", kParts);
  screen.names = NameListView(form["recallLIST"], form["recallDATA"], false);
  for (int i = 0; i < kLocators; ++i) create_locator(i);
  on_press(form["recallOK"], [] { close(true); });
  on_press(form["recallESC"], [] { close(false); });
  on_callback(form["recallLIST"], XmNdefaultActionCallback, [](void*) { close(true); });
  on_callback(form["recallLIST"], XmNbrowseSelectionCallback, [](void*) {
    for (const std::string& name : screen.names.chosen()) screen.names.tell_about(name);
  });
  XtManageChild(form.widget());
}

int recall_entry(std::string_view prompt, std::string_view proposed, const RecallFill& fill,
                 RecallAnswer answer) {
  if (IsPopup(screen.shell)) return 0;
  NameList list;
  RecallListType = 0;
  if (fill(list) <= 0) {
    show_error(kErrListEmpty);
    answer("ERROR", "");
    return 1;
  }
  const BusyScope busy("recall_entry");
  screen.names.fill(list, RecallListType);
  locator_manage(list);
  show_fitted(screen.form["recallLABEL"], prompt, kFont18);
  Wt_push({screen.shell, window_cursor(kHandCursor), {}, went_down}, 150, 100, -1, -1);
  screen.names.choose(screen.names.place_of(proposed));
  GrabTheFocus(screen.names.list());
  set_counter(recall_counter, 0, kMeasuringOff, "recall_counter");
  screen.answer = std::move(answer);
  journal_question("recall_entry", prompt);
  return 1;
}

}  // namespace qt7
