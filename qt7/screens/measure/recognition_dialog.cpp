#include "qt7/screens/measure/recognition_dialog.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/recall_lists.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/measure/learning/recognition.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/display/feature_text.h"
#include "qt7/screens/lists/name_lists.h"
#include "qt7/screens/measure/feature_area.h"

namespace qt7 {
namespace {

constexpr int kMostKinds = 6, kWidth = 790, kFrameWidth = 130, kFrameHeight = 450;
constexpr int kNameText = 424, kFirstReportText = 458, kFirstRepeatText = 461, kTitleText = 463,
              kAxesText = 464, kDeviceText = 465, kChooseText = 1430, kBadAxesText = 1431;
constexpr int kMostDevices = 14, kLongestName = 24;
constexpr std::string_view kAxisLetters = "XYZUVLMNIJKRDAFSTP";

enum Button { kEscButton = 1, kRetryButton = 2, kOtherButton = 4, kOkButton = 8 };
enum Report { kNoReport, kToDevice, kResultsScreen, kReports };

constexpr WidgetRow kParts[] = {
    {"", "MainWindow", kPlain},
    {"afrREPORT"},
    {"afrDEVICE"},
    {"afrREPEAT"},
    {"afrCMDS", "Toolbar", kFrame},
    {"afrCMDS.afrESC", "Escape", kNo, "ESC.ICN"},
    {"afrCMDS.afrHELP", "Help", kAction, "HELP.ICN"},
    {"afrCMDS.afrRETRY", "MEAS_RESET", kAction, "RESET.ICN", 604, 1400},
    {"afrCMDS.afrLABEL", "Toolbar", kFrame},
    {"afrCMDS.afrNAME", "KeyinField", kPaper},
    {"afrCMDS.afrOK", "OK", kYes, "OK.ICN"},
};

struct KindColumn {
  Widget frame, form, icon, name, results, axes_label, axes;
};

struct RecognitionDialog {
  Widget shell = nullptr;
  Form form;
  std::array<KindColumn, kMostKinds> columns = {};
  int shown = 0, current = 0;
  int report = kToDevice;
  bool repeats = true;
  std::vector<std::string> devices;
  std::string device;
} dialog;
Question question("AFRManage");

// What follows the feature

void show_choice(const char* name, const std::string& text, bool on, bool offered) {
  LabelSetString(dialog.form[name], text);
  SetLabelFGBG(dialog.form[name], on ? "ArgScreenPBON" : "ArgScreenPBOFF", kReplaceLabel, kBlack,
               kGray);
  manage(dialog.form[name], offered);
}

void AFRSetPBs() {
  show_choice("afrREPORT", GetTextPtr(kText20, kFirstReportText + dialog.report),
              dialog.report != kNoReport, true);
  show_choice("afrDEVICE", GetTextPtr(kText20, kDeviceText) + " " + dialog.device, true,
              dialog.report == kToDevice);
  show_choice("afrREPEAT", GetTextPtr(kText20, kFirstRepeatText + dialog.repeats), dialog.repeats,
              dialog.report != kResultsScreen);
}

void list_devices() {
  NameList list;
  (void)ListItemIndex(kWriteDeviceList, kMostDevices, list);
  dialog.devices.clear();
  for (const NameRecord& item : list.items) dialog.devices.push_back(item.name.str());
  std::ranges::sort(dialog.devices);
  if (std::ranges::count(dialog.devices, dialog.device) == 0)
    dialog.device = files().FD[kPrinter].FileDesc.str();
}

void next_device() {
  const auto next = std::ranges::upper_bound(dialog.devices, dialog.device);
  if (!dialog.devices.empty())
    dialog.device = next == dialog.devices.end() ? dialog.devices[0] : *next;
}

// The kinds

void AFRtoggle(int rank, bool on) {
  const KindColumn& column = dialog.columns[rank];
  for (Widget part : {column.frame, column.form, column.name, column.results, column.axes_label})
    SetLabelFGBG(part, on ? "BlockCurrent" : "BlockScreen", kReplaceLabel, kBlack,
                 on ? kYellow : kGray);
  SetLabelFGBG(column.axes, on ? "KeyinFocusIn" : "KeyinField", kReplaceLabel, kBlack, kWhite);
  if (on) text_set(dialog.form["afrNAME"], AFR_row(rank).feature.name);
}

void choose(int rank) {
  if (rank == dialog.current) return;  // its name may have been typed
  AFRtoggle(dialog.current, false);
  AFRtoggle(dialog.current = rank, true);
}

void choose_and_focus(int rank) {
  choose(rank);
  GrabTheFocus(dialog.columns[rank].axes);
}

void fill_column(int rank) {
  const KindColumn& column = dialog.columns[rank];
  const RecognisedKind& kind = AFR_row(rank);
  const int gap = (kWidth - dialog.shown * kFrameWidth) / (dialog.shown + 1);
  place(column.frame, gap + (kFrameWidth + gap) * rank, 8, kFrameWidth, kFrameHeight);
  std::string icon, path;
  (void)GetDefIcon(kind.code, icon, path);  // names one even when its file is missing
  SetPixmapFGBG(column.icon, "MeasIcon", icon, kIconStandard, kBlack, kWhite);
  LabelSetString(column.name, kind.feature.name);
  show_fitted(column.results, recognised_feature_text(kind.feature), kFixed12);
  text_set(column.axes, kind.axes);
  XmTextSetInsertionPosition(column.axes, XmTextGetLastPosition(column.axes));
  AFRtoggle(rank, false);
}

std::string typed(Widget field) {
  std::string text = upper(text_value(field));
  std::erase(text, ' ');
  return text;
}

bool are_axes(std::string_view text) {
  return text == "0" || text.find_first_not_of(kAxisLetters) == std::string_view::npos;
}

// What can't be learned is refused here, where it can still be corrected.
void accept() {
  const std::string name = typed(dialog.form["afrNAME"]);
  if (dialog.report == kToDevice && !are_axes(typed(dialog.columns[dialog.current].axes)))
    return void(
        MsgeMsg("AFR", GetTextPtr(kText20, kBadAxesText) + "\n" + std::string(kAxisLetters)));
  if (!may_take_name(name, "")) return GrabTheFocus(dialog.form["afrNAME"]);
  if (const int error = ModifyCommand(name, "")) return void(show_error(error));
  for (int rank = 0; rank < dialog.shown; ++rank)
    if (const std::string axes = typed(dialog.columns[rank].axes); are_axes(axes))
      AFR_row(rank).axes = axes;
  if (!name.empty()) AFR_row(dialog.current).feature.name = name;
  question.answer(kOkButton);
}

// Its widgets

KindColumn create_column(int rank) {
  const auto make = [rank](const char* name, WidgetClass kind, Widget parent) {
    Widget widget =
        XtCreateManagedWidget((name + std::to_string(rank)).c_str(), kind, parent, nullptr, 0);
    name_window(widget);
    return widget;
  };
  KindColumn column;
  column.frame = make("afrFRAME", xmFrameWidgetClass, dialog.form.widget());
  column.form = make("afrFORM", xmFormWidgetClass, column.frame);
  const auto make_part = [&](const char* name, WidgetClass kind, int y, int height,
                             WindowFont font) {
    Widget widget = make(name, kind, column.form);
    XtVaSetValues(widget, XmNrecomputeSize, False, nullptr);
    set_font(widget, font);
    place(widget, 3, y, kFrameWidth - 10, height);
    return widget;
  };
  column.icon = make_part("afrICON", xmPushButtonWidgetClass, 3, 120, kFont14);
  column.name = make_part("afrNAME", xmLabelWidgetClass, 126, 28, kFont18);
  column.results = make_part("afrRESULTS", xmLabelWidgetClass, 156, 224, kFixed12);
  column.axes_label = make_part("afrAXES", xmLabelWidgetClass, 384, 22, kFont14);
  column.axes = make_part("afrKEYIN", xmTextWidgetClass, 406, 36, kFixed14);
  XtVaSetValues(column.icon, XmNtraversalOn, False, nullptr);
  XtVaSetValues(column.results, XmNalignment, XmALIGNMENT_BEGINNING, nullptr);
  XtVaSetValues(column.axes, XmNmaxLength, kLongestName, nullptr);
  LabelSetString(column.axes_label, GetTextPtr(kText20, kAxesText));
  set_tool_tip(column.icon, GetTextPtr(kText20, kChooseText));
  on_press(column.icon,
           question.command(kOtherButton, "AFRIcons", [rank] { choose_and_focus(rank); }));
  on_callback(column.axes, XmNfocusCallback, [rank](void*) {
    if (CmdsIsSensitive(question.buttons, kOtherButton)) choose(rank);
  });
  on_press(column.axes, question.done_key);
  return column;
}

void on_choice(const char* name, void (*step)()) {
  on_press(dialog.form[name],
           question.command(kOtherButton, "AFRChoice", [step] { step(), AFRSetPBs(); }));
}

void AFRCreate() {
  dialog.shell = make_popup_shell("afr_SHELL", GetTextPtr(kText20, kTitleText));
  const Form& form = dialog.form = Form(dialog.shell, "afrFORM", kParts);
  question.done_key = question.command(kOkButton, "AFRCmds", accept);
  question.print_key = question.command(
      kOtherButton, "AFRIcons", [] { choose_and_focus((dialog.current + 1) % dialog.shown); });
  for (int rank = 0; rank < kMostKinds; ++rank) dialog.columns[rank] = create_column(rank);
  LabelSetString(form["afrLABEL"], GetTextPtr(kText20, kNameText));
  text_AddFocus(form["afrNAME"], nullptr);
  on_press(form["afrNAME"], question.done_key);
  on_press(form["afrOK"], question.done_key);
  on_press(form["afrHELP"], question.help(kOtherButton, "AFRCmds", "AFR"));
  on_press(form["afrESC"],
           question.command(kEscButton, "AFRCmds", [] { question.answer(kEscButton); }));
  on_press(form["afrRETRY"],
           question.command(kRetryButton, "AFRCmds", [] { question.answer(kRetryButton); }));
  on_choice("afrREPORT", [] { dialog.report = (dialog.report + 1) % kReports; });
  on_choice("afrDEVICE", next_device);
  on_choice("afrREPEAT", [] { dialog.repeats = !dialog.repeats; });
  manage(form.widget(), true);
}

int come_up() {
  widget_push(dialog.shell, window_cursor(kHandCursor), 5, 5);
  GrabTheFocus(dialog.columns[0].axes);
  return kOk;
}

}  // namespace

int AFRManage(int valid, RecognitionChoice& choice) {
  if (!dialog.shell) AFRCreate();
  dialog.shown = std::min(valid, kMostKinds);
  std::string names;
  for (int rank = 0; rank < kMostKinds; ++rank) {
    manage(dialog.columns[rank].frame, rank < dialog.shown);
    if (rank >= dialog.shown) continue;
    fill_column(rank);
    names += (rank ? " " : "") + AFR_row(rank).feature.name.str();
  }
  AFRtoggle(dialog.current = 0, true);
  list_devices();
  AFRSetPBs();

  const int answer = question.ask(names, come_up);
  widget_pop_with_those_above(dialog.shell);
  if (answer == kEscButton) meas_abort();
  if (answer == kRetryButton) meas_done_reset();
  if (answer != kOkButton) return answer < 0 ? answer : kErrAborted;
  AFR_SetFileDesc(dialog.report == kToDevice ? dialog.device : "");
  const bool shows_results = dialog.report == kResultsScreen;
  choice = {dialog.current, shows_results, dialog.repeats && !shows_results};
  return kOk;
}

}  // namespace qt7
