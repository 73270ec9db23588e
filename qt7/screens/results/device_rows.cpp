// The rows of the report's devices on the results screen, and the menus behind their buttons.
#include <Xm/XmAll.h>

#include <algorithm>
#include <array>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/macro/language/recall_types.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/select_menu.h"
#include "qt7/screens/display/preview_lines.h"
#include "qt7/screens/macro/recall_screen.h"
#include "qt7/screens/results/results_parts.h"

namespace qt7 {
namespace {

constexpr int kDevicesText = 371, kDevicesTip = 372, kYesText = 377, kNoText = 378;
constexpr int kModeTip = 379, kPlaneTip = 380, kPreviewTip = 382;
constexpr int kHeadingHeight = 18, kRowHeight = 20, kBeside = 80;  // hundredths of the panel
constexpr int kMostUserFormats = 1000;

enum Column { kOutput, kName, kAxes, kTolerance, kFormat, kColumns };
constexpr struct {
  const char *name, *heading;
  int heading_text;
  char command;
  int left, right;
} kColumn[kColumns] = {{"resOUTPUT", "resOUTPUTLABEL", 4288, 'o', 1, 9},
                       {"resFILENAME", "resFILENAMELABEL", 4466, 'F', 9, 26},
                       {"resAXES", "resAXESLABEL", 4285, 'a', 26, 48},
                       {"resTOL", "resTOLLABEL", 4286, 't', 48, 61},
                       {"resFORMAT", "resFORMATLABEL", 4287, 'f', 61, 78}};

struct Rows {
  std::array<std::array<Widget, kColumns>, kDeviceRows> buttons = {};
  Widget statistics = nullptr, files = nullptr, mode = nullptr, plane = nullptr;
};
Rows rows;

Cell cell_of(int row, int left, int right) {
  const int top = kHeadingHeight + row * kRowHeight;
  return {left, top, right, top + kRowHeight};
}

Widget make_row_button(Widget panel, const std::string& name, const char* color_class, Cell cell,
                       const std::string& command, int tip = 0) {
  Widget button = XtVaCreateManagedWidget(name.c_str(), xmPushButtonWidgetClass, panel,
                                          XmNrecomputeSize, False, XmNtraversalOn, False,
                                          XmNhighlightThickness, 0, XmNmarginHeight, 0, nullptr);
  put_in(button, cell, 2);
  SetLabelFGBG(button, color_class, kAddLabel, kBlack, kGray);
  if (tip) set_tool_tip(button, GetTextPtr(kText20, tip));
  name_window(button);
  on_press(button, [command] { ResCmds(command); });
  return button;
}

void show_word(Widget button, std::string_view word) { show_fitted(button, word, kFont14); }

void show_row(int row) {
  const ReportChoices& choices = report_choices();
  const auto& buttons = rows.buttons[row];
  const bool used = choices.resINDEX[row] != kEmptyRow;
  for (int column = 0; column < kColumns; ++column)
    manage(buttons[column], column == kOutput || column == kAxes ? used : choices.has_report(row));
  if (!used) return;
  const Device& device = choices.device_of(row);
  SetLabelFGBG(buttons[kOutput], device.OutPutFlag ? "PPVOutputON" : "PPVOutputOFF", kReplaceLabel,
               kBlack, device.OutPutFlag ? kGreen : kGray);
  SetLabelFGBG(buttons[kName], row == choices.fileACTIVE ? "PPVFileON" : "PPVFileOFF",
               kReplaceLabel, kBlack, row == choices.fileACTIVE ? kYellow : kGray);
  show_word(buttons[kOutput], GetTextPtr(kText20, device.OutPutFlag ? kYesText : kNoText));
  show_word(buttons[kName], device.FileDesc);
  show_word(buttons[kAxes], device.PrtAxes.empty() ? "-" : device.PrtAxes.view());
  show_word(buttons[kTolerance], tolerance_mode_names().at(device.TolMode));
  show_word(buttons[kFormat], format_name(device));
}

void changed() {
  show_device_rows();
  set_preview();
}

// In the layout's pixels, as menus take it.
struct Place {
  int x, y;
};
Place below(Widget button) {
  Dimension height = 0;
  Position x = 0, y = 0;
  XtVaGetValues(button, XmNheight, &height, nullptr);
  XtTranslateCoords(button, 0, static_cast<Position>(height), &x, &y);
  return {unscaled(std::max(x - screen_x(0), 0)), unscaled(y)};
}

void choose_one(Widget button, const MenuLabels& labels, int current,
                std::function<void(int)> take) {
  const auto [x, y] = below(button);
  vmenu_select(x, y, labels, current, [take](char letter, int chosen) {
    if (letter == 'o') take(chosen), changed();
  });
}

MultiAnswer taking(void (ReportChoices::*take)(const std::vector<bool>&)) {
  return [take](char letter, const std::vector<bool>& chosen) {
    if (letter == 'o') (report_choices().*take)(chosen), changed();
  };
}

// -1 unless the command names a row that holds a device.
int row_of(std::string_view command) {
  const int row = command.empty() ? -1 : command[0] - '0';
  return row >= 0 && row < kDeviceRows && report_choices().resINDEX[row] != kEmptyRow ? row : -1;
}

bool activate(std::string_view command) {
  const int row = row_of(command);
  if (row >= 0) report_choices().resACTIVE = row;
  return row >= 0;
}

Widget active_button(Column column) { return rows.buttons[report_choices().resACTIVE][column]; }
const Device& active_device() { return report_choices().device_of(report_choices().resACTIVE); }

void files_entry() {
  const ReportChoices& choices = report_choices();
  MenuLabels names;
  for (const Device& device : choices.resFD)
    names.push_back(takes_output(device) ? device.FileDesc.str() : "");
  const auto [x, y] = below(rows.files);
  vmenu_multi(x, y, names, std::vector<bool>(choices.filesON.begin(), choices.filesON.end()),
              taking(&ReportChoices::files_ok));
}

void choose_user_format() {
  const auto fill = [](NameList& list) {
    return ListItemIndex(NameToRecallType("FORMAT"), kMostUserFormats, list);
  };
  recall_entry("User Format", active_device().UserFmt, fill,
               [](std::string_view answer, std::string_view name) {
                 if (answer == "ok") report_choices().set_format(kByUserFormat, name), changed();
               });
}

}  // namespace

void device_rows_create(Widget panel) {
  for (int column = 0; column < kColumns; ++column) {
    const auto& [name, heading, text, command, left, right] = kColumn[column];
    Widget label = make_label(panel, heading, "PPVWorkArea");
    XtVaSetValues(label, XmNalignment, XmALIGNMENT_CENTER, nullptr);
    put_in(label, {left, 1, right, kHeadingHeight});
    LabelSetString(label, GetSID(text));
    for (int row = 0; row < kDeviceRows; ++row)
      rows.buttons[row][column] = make_row_button(
          panel, name + std::to_string(row), "PPVWorkAreaPB", cell_of(row, left, right),
          command + std::to_string(row), column == kName ? kPreviewTip : 0);
  }
  rows.statistics = make_label(panel, "resFILESTAT", "PPVWorkArea");
  put_in(rows.statistics, cell_of(kStatisticsRow, kColumn[kName].left, kColumn[kName].right));
  rows.files =
      make_row_button(panel, "resFILES", "PPVFiles", cell_of(0, kBeside, 99), "FF", kDevicesTip);
  show_word(rows.files, GetTextPtr(kText20, kDevicesText));
  rows.mode = make_row_button(panel, "resMODE", "PPVMode", cell_of(1, kBeside, 99), "mm", kModeTip);
  rows.plane =
      make_row_button(panel, "resSTDPLAN", "PPVStdPlane", cell_of(2, kBeside, 99), "ss", kPlaneTip);
}

void show_device_rows() {
  const ReportChoices& choices = report_choices();
  for (int row = 0; row < kDeviceRows; ++row) show_row(row);
  manage(rows.statistics, choices.resINDEX[kStatisticsRow] == kStatisticsFile);
  show_word(rows.statistics, choices.resFD[kStatisticsFile].FileDesc);
  manage(rows.mode, choices.resMODE != kNoMode);
  if (choices.resMODE != kNoMode) show_word(rows.mode, results_mode_names().at(choices.resMODE));
  show_word(rows.plane, standard_plane_names().at(choices.Tolppv.stdplane));
}

void fileCmds(std::string_view command) {
  if (command == "F") return files_entry();
  if (const int row = row_of(command); row >= 0) report_choices().set_FILE_FILE(row), changed();
}

void outputCmds(std::string_view command) {
  if (const int row = row_of(command); row >= 0) report_choices().toggle_output(row), changed();
}

void axesCmds(std::string_view command) {
  if (!activate(command)) return;
  const AxisFlags offered = report_choices().axesON();
  MenuLabels letters;
  std::vector<bool> chosen;
  for (int axis = 0; axis < axis::kCount; ++axis) {
    letters.emplace_back(offered[axis] ? 1 : 0, kReportAxes[axis]);
    chosen.push_back(offered[axis] &&
                     active_device().PrtAxes.view().find(kReportAxes[axis]) != std::string::npos);
  }
  const auto [x, y] = below(active_button(kAxes));
  hmenu_multi(x, y, letters, chosen, taking(&ReportChoices::axes_ok));
}

void tolCmds(std::string_view command) {
  if (!activate(command)) return;
  MenuLabels modes = tolerance_mode_names();
  for (std::size_t mode = 0; mode < modes.size(); ++mode)
    if (!report_choices().offers_tolerance_mode(static_cast<int>(mode))) modes[mode].clear();
  choose_one(active_button(kTolerance), modes, active_device().TolMode,
             [](int mode) { report_choices().set_FILE_TOL(mode); });
}

void formatCmds(std::string_view command) {
  if (!activate(command)) return;
  choose_one(active_button(kFormat), report_format_names(), active_device().TolFormat,
             [](int format) {
               format == kByUserFormat ? choose_user_format() : report_choices().set_format(format);
             });
}

void modeCmds(std::string_view) {
  choose_one(rows.mode, results_mode_names(), report_choices().resMODE,
             [](int mode) { report_choices().set_mode(mode); });
}

void stdplanCmds(std::string_view) {
  choose_one(rows.plane, standard_plane_names(), report_choices().Tolppv.stdplane,
             [](int plane) { report_choices().set_standard_plane(plane); });
}

}  // namespace qt7
