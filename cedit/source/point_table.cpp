// The lower pane: some rows of points as numbers. It shows as many as it has room for.
#include <algorithm>

#include "cedit/source/dialog.h"
#include "cedit/source/editor.h"
#include "cedit/source/texts.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7::cedit {
namespace {

constexpr int kMostRows = 19, kRowHeight = 25, kNumberWidth = 64, kBarWidth = 22;
constexpr const char* kColumnNames[kPointValues] = {"xCol", "yCol", "zCol", "iCol", "jCol", "kCol"};

struct Table {
  Widget scroll_bar = nullptr;
  Widget headings[kPointValues] = {};
  struct Row {
    Widget number, values[kPointValues];
  } rows[kMostRows] = {};
} table;

int value_width() { return (unscaled(usable_width()) - kNumberWidth - kBarWidth) / kPointValues; }
int row_y(int row) { return (row + 1) * kRowHeight; }

Widget make_cell(Widget parent, const char* name, const char* color_class, int row, int width) {
  Widget cell = XtVaCreateManagedWidget(
      name, xmPushButtonWidgetClass, parent, XmNrenderTable, number_font(), XmNalignment,
      XmALIGNMENT_END, XmNmarginHeight, 0, XmNhighlightThickness, 0, XmNshadowThickness, 1,
      XmNfillOnArm, False, XmNtraversalOn, False, nullptr);
  SetLabelFGBG(cell, color_class, kForgetLabel, kBlack, kWhite);
  place(cell, 0, row_y(row), width, kRowHeight);
  on_press(cell, [row] { pointPbCb(row); });
  name_window(cell);
  return cell;
}

Widget make_heading(Widget parent, std::string_view text, int width) {
  Widget heading = make_label(parent, "fieldLabels", text, "MainWindow", medium_font());
  XtVaSetValues(heading, XmNalignment, XmALIGNMENT_END, nullptr);
  place(heading, 0, 0, width, kRowHeight);
  return heading;
}

void create_column(Widget form, int index) {
  Widget column = XtVaCreateManagedWidget(kColumnNames[index], xmFormWidgetClass, form, nullptr);
  SetLabelFGBG(column, "MainWindow", kForgetLabel, kBlack, kGray);
  const int width = value_width();
  place(column, kNumberWidth + index * width, 0, width, row_y(kMostRows));
  table.headings[index] = make_heading(column, "", width);
  for (int row = 0; row < kMostRows; ++row)
    table.rows[row].values[index] = make_cell(column, "pointFields", "KeyinField", row, width);
}

void label_columns() {
  const bool polar = editor().representation.polar;
  for (int i = 0; i < kPointValues; ++i)
    LabelSetString(table.headings[i],
                   lang_line((polar && i < 2 ? line::kHeadingR : line::kHeadingX) + i));
}

void fill_row(int index) {
  const Editor& e = editor();
  const Table::Row& row = table.rows[index];
  const int point = e.rows.first_point + index;
  const bool in_use = index < e.rows.points_showing, filled = point < e.contour.total_points();
  XtSetMappedWhenManaged(row.number, in_use);
  XtSetSensitive(row.number, filled);
  LabelSetString(row.number, std::to_string(point + 1));
  for (int i = 0; i < kPointValues; ++i) {
    XtSetMappedWhenManaged(row.values[i], in_use);
    if (in_use)
      LabelSetString(row.values[i],
                     filled ? e.contour.shown_value(point, i, e.representation) : "");
  }
}

void set_scroll_bar() {
  const auto [first, showing] = editor().rows;
  const int total = editor().contour.total_points();
  const bool needed = showing > 0 && showing < total;
  XtSetMappedWhenManaged(table.scroll_bar, needed);
  if (needed)
    XtVaSetValues(table.scroll_bar, XmNmaximum, total, XmNvalue, first, XmNsliderSize, showing,
                  XmNpageIncrement, showing, nullptr);
}

void sliderMove(Widget, void*, void* reason) {
  show_from(static_cast<XmScrollBarCallbackStruct*>(reason)->value);
}

void take_height(Widget form, void*, XEvent* event, Boolean*) {
  if (event->type != ConfigureNotify && event->type != MapNotify) return;
  Dimension height = 0;
  XtVaGetValues(form, XmNheight, &height, nullptr);
  editor().rows.points_showing = std::clamp(unscaled(height) / kRowHeight - 1, 0, kMostRows);
  show_contour();
}

}  // namespace

void create_numeric(Widget pane) {
  Widget form = XtVaCreateManagedWidget("numericArea", xmFormWidgetClass, pane, XmNresizePolicy,
                                        XmRESIZE_NONE, XmNheight, scaled(row_y(10)), XmNpaneMaximum,
                                        scaled(kLayoutHeight), nullptr);
  SetLabelFGBG(form, "MainWindow", kForgetLabel, kBlack, kGray);
  name_window(form);
  make_heading(form, lang_line(line::kNumberHeading), kNumberWidth);
  for (int row = 0; row < kMostRows; ++row)
    table.rows[row].number = make_cell(form, "numericLabel", "Toolbar", row, kNumberWidth);
  for (int index = 0; index < kPointValues; ++index) create_column(form, index);

  table.scroll_bar = XtVaCreateManagedWidget(
      "numScrollBar", xmScrollBarWidgetClass, form, XmNwidth, scaled(kBarWidth), XmNrightAttachment,
      XmATTACH_FORM, XmNtopAttachment, XmATTACH_FORM, XmNtopOffset, scaled(kRowHeight),
      XmNbottomAttachment, XmATTACH_FORM, nullptr);
  SetLabelFGBG(table.scroll_bar, "SBHelp", kForgetLabel, kGray, kWhite);
  XtAddCallback(table.scroll_bar, XmNvalueChangedCallback, sliderMove, nullptr);
  XtAddCallback(table.scroll_bar, XmNdragCallback, sliderMove, nullptr);
  XtAddEventHandler(form, StructureNotifyMask, False, take_height, nullptr);
}

void update_numeric() {
  label_columns();
  for (int row = 0; row < kMostRows; ++row) fill_row(row);
  set_scroll_bar();
}

}  // namespace qt7::cedit
