#include "qt7/gui/toolkit/help/text_viewer.h"

#include <Xm/XmAll.h>
#include <unistd.h>

#include <algorithm>
#include <ctime>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/printer_escapes.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7 {
namespace {

constexpr int kWidth = 775, kHeight = 525, kGap = 5, kButton = 56;
constexpr int kRowTop = kHeight - kButton - kGap;
enum Text { kPrintText = 696, kSearchForText, kSearchText };

struct Viewer {
  ViewedFile file;
  std::string bytes, text;  // as read, and as shown
  Widget shell = nullptr, view = nullptr, field = nullptr, ok = nullptr;
  std::string sought;
  std::size_t match = 0;
  XmTextPosition top_at_match = 0;
} viewer;
std::time_t last_print = 0;

void print_copy() {
  const std::time_t now = std::time(nullptr);
  if (now <= last_print) return;
  last_print = now;
  // Other programs have viewers too, and the file may have changed since it was read.
  const std::string copy = "/u/tmp/PRT" + std::to_string(now) + "_" + std::to_string(getpid());
  if (FILE* file = open_scratch(copy, "w")) {
    const std::size_t written = std::fwrite(viewer.bytes.data(), 1, viewer.bytes.size(), file);
    if (std::fclose(file) != 0 || written != viewer.bytes.size()) remove_file(copy);
  }
  viewer.file.print(copy);  // without the copy the request fails, and the operator is told
}

void SearchKeyinCallback() {
  const std::string sought = text_value(viewer.field);
  if (sought.empty()) return;
  const XmTextPosition top = XmTextGetTopCharacter(viewer.view);
  const bool goes_on = std::exchange(viewer.sought, sought) == sought && top == viewer.top_at_match;
  std::size_t found = viewer.text.find(sought, goes_on ? viewer.match + 1 : top);
  if (found == std::string::npos) found = viewer.text.find(sought);
  if (found == std::string::npos) return;
  viewer.match = found;
  XmTextShowPosition(viewer.view, found);
  XmTextSetSelection(viewer.view, found, found + sought.size(), CurrentTime);
  viewer.top_at_match = XmTextGetTopCharacter(viewer.view);
}

Widget add_button(Widget form, const char* color_class, const char* icon, int x, int says,
                  std::function<void()> action) {
  Widget button = XtVaCreateManagedWidget((std::string("view") + color_class).c_str(),
                                          xmPushButtonWidgetClass, form, nullptr);
  place(button, x, kRowTop, kButton, kButton);
  SetPixmapFGBG(button, color_class, icon, kIconButton, kWhite, kBlue);
  set_tool_tip(button, GetTextPtr(kText20, says));
  let_return_press(button);
  name_window(button);
  on_press(button, std::move(action));
  return button;
}

void add_text(Widget form) {
  Widget frame = XtVaCreateManagedWidget("frame", xmFrameWidgetClass, form, XmNshadowType,
                                         XmSHADOW_OUT, nullptr);
  place(frame, kGap, kGap, kWidth - 2 * kGap, kRowTop - 2 * kGap);
  Arg values[4];
  XtSetArg(values[0], XmNeditMode, XmMULTI_LINE_EDIT);
  XtSetArg(values[1], XmNeditable, False);
  XtSetArg(values[2], XmNcursorPositionVisible, False);
  XtSetArg(values[3], XmNrenderTable, window_font(kFixed14));
  viewer.view =
      XmCreateScrolledText(frame, const_cast<char*>("viewText"), values, XtNumber(values));
  SetLabelFGBG(viewer.view, "HelpText", kAddLabel, kBlack, kWhite);
  text_vFatter(viewer.view);
  text_vColor(viewer.view, "SBLLF", kGray, kWhite);
  text_hColor(viewer.view, "SBLLF", kGray, kWhite);
  hide_needless_bars(viewer.view);
  text_set(viewer.view, viewer.text);
  XtManageChild(viewer.view);
}

void add_button_row(Widget form) {
  const auto answer = [](bool ok) { return [ok] { std::function(viewer.file.answered)(ok); }; };
  if (viewer.file.has_escape)
    add_button(form, "BigEscape", "CANCEL.QYD", kGap, usual_button_text("ESC.ICN"), answer(false));
  add_button(form, "BigPrinter", "PRINTER.QYD", 2 * kGap + kButton, kPrintText, print_copy);
  Widget label = XtVaCreateManagedWidget("label", xmLabelWidgetClass, form, XmNalignment,
                                         XmALIGNMENT_END, nullptr);
  place(label, 150, kRowTop, 140, kButton);
  SetLabelFGBG(label, "FileViewScreen", kAddLabel, kBlack, kGray);
  show_fitted(label, GetTextPtr(kText20, kSearchForText), kFont14);
  viewer.field = XtVaCreateManagedWidget("viewSearch", xmTextWidgetClass, form, nullptr);
  place(viewer.field, 295, kRowTop + 12, 240, 0);
  SetLabelFGBG(viewer.field, "KeyinFocusIn", kAddLabel, kBlack, kYellow);
  name_window(viewer.field);
  XtAddCallback(
      viewer.field, XmNactivateCallback,
      [](Widget, XtPointer, XtPointer) { SearchKeyinCallback(); }, nullptr);
  add_button(form, "JumpSearch", "SEARCH.ICN", 540, kSearchText, SearchKeyinCallback);
  viewer.ok = add_button(form, "BigOK", "OK.QYD", kWidth - kGap - kButton,
                         usual_button_text("OK.ICN"), answer(true));
}

}  // namespace

Widget make_text_viewer(ViewedFile file) {
  close_text_viewer();
  if (read_file(file.path, viewer.bytes) || viewer.bytes.empty()) return nullptr;
  viewer.text = without_escapes(viewer.bytes);
  std::ranges::replace_if(
      viewer.text, [](char c) { return c == '\r' || c == '\0'; }, ' ');
  viewer.file = std::move(file);
  viewer.shell = make_popup_shell("Contour Window ", viewer.file.title);
  Widget form =
      XtVaCreateWidget("form", xmFormWidgetClass, viewer.shell, XmNwidth, scaled(kWidth), XmNheight,
                       scaled(kHeight), XmNresizePolicy, XmRESIZE_NONE, nullptr);
  SetLabelFGBG(form, "FileViewScreen", kAddLabel, kBlack, kGray);
  add_text(form);
  add_button_row(form);
  XtManageChild(form);
  return viewer.shell;
}

void focus_text_viewer() {
  if (viewer.ok) GrabTheFocus(viewer.ok);
}

void close_text_viewer() {
  if (!viewer.shell) return;
  XtPopdown(viewer.shell);  // destroyed while it is up, it would stay in Motif's list of grabs
  XtDestroyWidget(viewer.shell);
  viewer = {};
}

}  // namespace qt7
