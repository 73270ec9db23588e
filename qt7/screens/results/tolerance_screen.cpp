// Nominal values and tolerances of a feature's axes, in a popup above the results screen.
#include <X11/keysym.h>
#include <Xm/XmAll.h>

#include <algorithm>
#include <array>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/common/toggles.h"
#include "qt7/screens/macro/input_pools.h"
#include "qt7/screens/results/results_parts.h"
#include "qt7/screens/results/rules/tolerance_entry.h"

namespace qt7 {
namespace {

constexpr int kTitleText = 416, kNoNumberText = 381, kTypeANumberText = 383;
constexpr int kRowPitch = 27, kFirstRow = 10, kRowHeight = 26;
constexpr int kRowsOfTallForm = 12, kWidth = 680, kUsualHeight = 456, kTallHeight = 580;

constexpr WidgetRow kParts[] = {
    {"", "PPVScreen", kPlain},
    {"tolTYPEframe.tolTYPEform", "PPVWorkArea", kPlain},
    {"tolTYPEframe.tolTYPEform.nomTYPE", "PPVWorkArea", kPlain},
    {"tolTYPEframe.tolTYPEform.nomTRUNC", "PPVWorkArea", kPlain},
    {"tolTYPEframe.tolTYPEform.tolTYPE", "PPVWorkArea", kPlain},
    {"tolTYPEframe.tolTYPEform.nomWIDTHMINUS", "PPVWorkAreaPB", kPlain},
    {"tolTYPEframe.tolTYPEform.nomWIDTHVALUE", "PPVWorkArea", kPlain},
    {"tolTYPEframe.tolTYPEform.nomWIDTHPLUS", "PPVWorkAreaPB", kPlain},
    {"tolSEPARATOR", "PPVScreen", kPlain},
    {"tolWORKSW", "PPVScreen", kPlain},
    {"tolWORKSW.ClipWindow", "PPVScreen", kPlain},
    {"tolWORKSW.VertScrollBar", "SBPPVView", kFrame},
    {"*tolWORK", "PPVScreen", kPlain},
    {"tolCMDS", "Toolbar", kFrame},
    {"tolCMDS.tolESC", "Escape", kNo, "ESC.ICN"},
    {"tolCMDS.tolHELP", "Help", kAction, "HELP.ICN"},
    {"tolCMDS.tolERROR", "Errors", kNo},
    {"tolCMDS.tolOK", "OK", kYes, "OK.ICN"},
};

// Each toggle of a box sends one of its letters.
constexpr struct {
  const char* name;
  std::string_view letters;
  int first_text, heading;
  int first_choice = 0;
} kRadioBoxes[] = {
    {"nomTYPE", "abc", 345, 4290}, {"nomTRUNC", "tr", 348, 4292, 1}, {"tolTYPE", "012", 350, 4293}};
constexpr int kDecimalsHeading = 4291;

constexpr int kEveryType = -1;
struct Column {
  const char* name;
  int heading, x, width;
  int type = kEveryType;  // of tolerances, for which it is shown
  AxisField field = nullptr;
  int longest = 0;  // of a text that is typed; 0: a label
};
constexpr int kLetterColumn = 0, kMeasuredColumn = 1, kNominalColumn = 2;
constexpr Column kColumns[] = {
    {"tolAXES", 406, 12, 44},
    {"tolMEAS", 407, 60, 130},
    {"tolNORM", 408, 200, 140, kEveryType, &AxisFields::nominal, 24},
    {"keyinUPPER", 409, 360, 130, kTypedTolerances, &AxisFields::upper, 24},
    {"keyinLOWER", 410, 500, 130, kTypedTolerances, &AxisFields::lower, 24},
    {"tolCODE", 411, 350, 64, kTolerancesByCode, &AxisFields::code, 4},
    {"codeUPPER", 409, 420, 112, kTolerancesByCode, &AxisFields::code_upper},
    {"codeLOWER", 410, 534, 112, kTolerancesByCode, &AxisFields::code_lower},
    {"normUPPER", 409, 360, 130, kTolerancesByDecimals, &AxisFields::derived_upper},
    {"normLOWER", 410, 500, 130, kTolerancesByDecimals, &AxisFields::derived_lower}};
using Row = std::array<Widget, std::size(kColumns)>;

struct ToleranceScreen {
  Widget shell = nullptr;
  Form form;
  Row headings = {};
  std::array<Row, axis::kCount> rows = {};
  ToleranceEntry entry{report_choices()};
};
ToleranceScreen screen;

template <typename Visit>
void for_each_field(Visit visit) {
  for (int axis = 0; axis < axis::kCount; ++axis)
    for (std::size_t i = 0; i < std::size(kColumns) && screen.entry.offered[axis]; ++i)
      if (const Column& column = kColumns[i]; column.field)
        visit(screen.rows[axis][i], column, screen.entry.fields[axis].*column.field);
}

void read_fields() {
  for_each_field([](Widget field, const Column& column, std::string& text) {
    if (column.longest) text = text_value(field);
  });
}

void show_fields() {
  for_each_field([](Widget field, const Column& column, const std::string& text) {
    if (!column.longest) return LabelSetString(field, text);
    if (text_value(field) == text) return;
    text_set(field, text);
    XmTextSetInsertionPosition(field, XmTextGetLastPosition(field));
  });
  LabelSetString(screen.form["nomWIDTHVALUE"], std::to_string(screen.entry.nomRESOLUTION));
}

void field_left(int axis, AxisField field) {
  read_fields();
  screen.entry.field_left(axis, field);
  show_fields();
}

void show_columns() {
  for (std::size_t i = 0; i < std::size(kColumns); ++i) {
    const bool shown = kColumns[i].type == kEveryType || kColumns[i].type == screen.entry.tolTYPE;
    manage(screen.headings[i], shown);
    for (int axis = 0; axis < axis::kCount; ++axis)
      manage(screen.rows[axis][i], shown && screen.entry.offered[axis]);
  }
}

void make_room_for(int rows) {
  XtVaSetValues(screen.form["tolWORK"], XmNheight, scaled(kRowPitch * (rows + 1) + kFirstRow),
                nullptr);
}

// The number of rows.
int tol_set() {
  make_room_for(axis::kCount);  // rows that are still shown can't move beyond the area's end
  const ReportChoices& choices = report_choices();
  const AxisFlags printed = choices.outputON();
  int axesct = 0;
  for (int axis = 0; axis < axis::kCount; ++axis) {
    if (!screen.entry.offered[axis]) continue;
    const Row& row = screen.rows[axis];
    const int y = scaled(kRowPitch * ++axesct + kFirstRow);
    for (Widget part : row) XtVaSetValues(part, XmNy, y, nullptr);
    SetLabelFGBG(row[kLetterColumn], printed[axis] ? "PPVTolAxesON" : "PPVTolAxesOFF",
                 kReplaceLabel, kBlack, printed[axis] ? kGreen : kGray);
    LabelSetString(
        row[kMeasuredColumn],
        screen.entry.has_nominal(axis)
            ? user_value_text(axis_unit(axis), choices.measured[axis], 10, cv()->decimals)
            : "");
  }
  make_room_for(axesct);
  return axesct;
}

void focus_on(Widget field) {
  XmScrollVisible(screen.form["tolWORKSW"], field, 0, scaled(2 * kRowPitch));
  GrabTheFocus(field);
  select_whole_text(field);
}

void focus_on_first_nominal() {
  const AxisFlags& offered = screen.entry.offered;
  if (const auto* first = std::ranges::find(offered, true); first != offered.end())
    focus_on(screen.rows[first - offered.begin()][kNominalColumn]);
}

int tol_counter(int event, CounterLevel&) {
  return offer_to_popup(event, [](JogKey) { ResCmds("cLO"); });
}

void show_tolerance_types() {
  Widget box = screen.form["tolTYPE"];
  XtSetSensitive(p_GetIndexChild(box, kTolerancesByDecimals), screen.entry.offers_decimals());
  p_RadioBoxSetIndex(box, screen.entry.tolTYPE);
}

void tol_entry() {
  screen.entry.begin();
  show_tolerance_types();
  const bool tall = tol_set() >= kRowsOfTallForm;
  show_fields();
  show_columns();
  manage(screen.form["tolERROR"], false);
  const int height = scaled(std::min(tall ? kTallHeight : kUsualHeight, unscaled(usable_height())));
  for (Widget part : {screen.form.widget(), screen.shell})
    XtVaSetValues(part, XmNwidth, scaled(kWidth), XmNheight, height, nullptr);
  set_counter(tol_counter, 0, kMeasuringOff, "tol_counter");
  widget_push(screen.shell, window_cursor(kHandCursor), 75, tall ? 0 : 75);
  focus_on_first_nominal();
  journal_question("tol_entry", "");
}

void tol_esc() {
  question_answered();
  pop_counter(tol_counter);
  widget_pop_with_those_above(screen.shell);
  set_preview();
}

void refuse(const RefusedField& refused) {
  const std::string message =
      GetTextPtrReplace(kText20, kNoNumberText, screen.entry.fields[refused.axis].*refused.field) +
      '\n' + GetTextPtr(kText20, kTypeANumberText);
  manage(screen.form["tolERROR"], true);
  show_fitted(screen.form["tolERROR"], message, kFont14);
  ring_bell();
  focus_on(screen.rows[refused.axis]
                      [std::ranges::find(kColumns, refused.field, &Column::field) - kColumns]);
  journal_question("tol_entry", message);
}

void tol_ok() {
  const std::optional<RefusedField> refused = screen.entry.tolvalues_get();
  show_fields();
  refused ? refuse(*refused) : tol_esc();
}

void NomType(char letter) {
  ToleranceEntry& entry = screen.entry;
  const auto settings = [&] {
    return std::tuple(entry.nomTYPE, entry.nomTRUNC, entry.nomRESOLUTION);
  };
  const auto before = settings();
  if (letter >= 'a' && letter <= 'c') entry.nomTYPE = letter - 'a';
  if (letter == 't' || letter == 'r') entry.nomTRUNC = letter == 'r';
  entry.nomRESOLUTION =
      std::clamp(entry.nomRESOLUTION + (letter == 'p') - (letter == 'm'), 0, kMostNominalDecimals);
  if (settings() == before) return;
  entry.nomtype_set(std::get<0>(before) != entry.nomTYPE);
  show_fields();
}

void TolType(int type) {
  screen.entry.tolTYPE = type;
  screen.entry.toltype_set();
  show_fields();
  show_columns();
  focus_on_first_nominal();
}

Widget make_field(Widget work, const std::string& name, int axis, const Column& column) {
  Widget field = XtVaCreateWidget(name.c_str(), xmTextWidgetClass, work, XmNmaxLength,
                                  column.longest, XmNhighlightThickness, 0, XmNmarginHeight,
                                  scaled(2), XmNnavigationType, XmTAB_GROUP, nullptr);
  text_losingFocus(field);
  text_AddFocus(field, nullptr);
  name_window(field);
  const auto show_cursor = [field](bool on) {
    XtVaSetValues(field, XmNcursorPositionVisible, on, nullptr);
  };
  show_cursor(false);
  on_callback(field, XmNfocusCallback, [=](void*) { show_cursor(true), select_whole_text(field); });
  on_callback(field, XmNlosingFocusCallback, [=, which = column.field](void*) {
    show_cursor(false);
    field_left(axis, which);
  });
  on_press(field, [field] { XmProcessTraversal(field, XmTRAVERSE_NEXT_TAB_GROUP); });
  return field;
}

void make_rows(Widget work) {
  for (std::size_t i = 0; i < std::size(kColumns); ++i) {
    const Column& column = kColumns[i];
    Widget heading = screen.headings[i] =
        make_label(work, column.name + std::string("LABEL"), "PPVScreen");
    XtVaSetValues(heading, XmNalignment, XmALIGNMENT_CENTER, XmNmarginWidth, 0, nullptr);
    LabelSetString(heading, GetTextPtr(kText20, column.heading));
    place(heading, column.x, kFirstRow, column.width, kRowHeight);
  }
  // Row by row, which is the order in which the focus goes through them.
  for (int axis = 0; axis < axis::kCount; ++axis) {
    Row& row = screen.rows[axis];
    for (std::size_t i = 0; i < std::size(kColumns); ++i) {
      const Column& column = kColumns[i];
      const std::string name = format_text("%s-%d", column.name, axis);
      row[i] = column.longest ? make_field(work, name, axis, column)
                              : make_label(work, name, "PPVScreen");
      if (!column.longest) XtVaSetValues(row[i], XmNalignment, XmALIGNMENT_CENTER, nullptr);
      set_font(row[i], kFixed14);
      place(row[i], column.x, kFirstRow, column.width, kRowHeight);
    }
    LabelSetString(row[kLetterColumn], kReportAxes.substr(axis, 1));
  }
}

void make_settings(const Form& form) {
  const auto heading = [&](int text, int left, int right, int line) {
    Widget label = make_label(form["tolTYPEform"], "tolHEADING", "PPVWorkArea");
    LabelSetString(label, GetSID(text));
    put_in(label, {left, 3 + 32 * line, right, 35 + 32 * line});
  };
  int line = 0;
  for (const auto& box : kRadioBoxes) {
    heading(box.heading, 1, 25, line++);
    for (int i = 0; const char letter : box.letters) {
      add_toggle(form[box.name], box.name + std::to_string(i), "PPVWorkArea",
                 GetTextPtr(kText20, box.first_text + i), [letter](bool on) {
                   if (on) ResCmds(std::string("cL") + letter);
                 });
      ++i;
    }
    p_RadioBoxSetIndex(form[box.name], box.first_choice);
  }
  heading(kDecimalsHeading, 62, 76, 1);
}

}  // namespace

void tol_create() {
  screen.shell = make_popup_shell("tol_SHELL", GetTextPtr(kText20, kTitleText));
  const Form& form = screen.form = Form(screen.shell, "tol_FORM", kParts);
  make_settings(form);
  make_rows(form["tolWORK"]);
  on_callback(form["tolWORKSW"], XmNtraverseObscuredCallback, [](void* reason) {
    Widget hidden = static_cast<XmTraverseObscuredCallbackStruct*>(reason)->traversal_destination;
    XmScrollVisible(screen.form["tolWORKSW"], hidden, 0, scaled(kRowPitch));
  });
  divert_keys(screen.shell, [](KeySym key) {
    if (key == XK_Escape) ResCmds("cLE");
    if (key == XK_F1) ResCmds("H_tolerance");
    return key == XK_Escape || key == XK_F1;
  });
  XtManageChild(form.widget());
}

void tolerance_cmds(std::string_view command) {
  const char letter = command.empty() ? '\0' : command[0];
  if (letter == 'L') return tol_entry();
  if (!IsPopup(screen.shell)) return;
  read_fields();
  if (letter == 'O') return tol_ok();
  if (letter == 'E') return tol_esc();
  letter >= '0' && letter <= '2' ? TolType(letter - '0') : NomType(letter);
}

}  // namespace qt7
