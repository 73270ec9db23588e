#include "qyd/windows/lists.h"

#include <Xm/XmAll.h>

#include <algorithm>

#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7::qyd {
namespace {

constexpr int kMargin = 6, kBarThickness = 20, kDoubleClick_ms = 400;

}  // namespace

void ListBox::make(Widget parent, const char* name, Rectangle place) {
  box_ = make_form(parent, "box", place, "QydWorkWindow");
  Widget scrolled = XtVaCreateManagedWidget(
      "scrolled", xmScrolledWindowWidgetClass, box_, XmNleftAttachment, XmATTACH_FORM,
      XmNrightAttachment, XmATTACH_FORM, XmNtopAttachment, XmATTACH_FORM, XmNbottomAttachment,
      XmATTACH_FORM, XmNshadowThickness, 0, XmNspacing, 0, nullptr);
  list_ = XtVaCreateManagedWidget(
      name, xmListWidgetClass, scrolled, XmNlistSizePolicy, XmCONSTANT, XmNrenderTable,
      window_font(kFixed14), XmNlistSpacing, scaled(2), XmNlistMarginWidth, scaled(kMargin),
      XmNlistMarginHeight, scaled(kMargin), XmNdoubleClickInterval, kDoubleClick_ms, nullptr);
  colour(scrolled, "QydRecallList");
  colour(list_, "QydRecallList");
  text_vFatter2(list_, kBarThickness);
  text_hFatter2(list_, kBarThickness);
  list_vColor(list_, "SBQydRecallList", kGray, kWhite);
  name_window(list_);
  XtManageChild(box_);
}

void ListBox::on_marking(std::function<void()> action) {
  on_callback(list_, XmNbrowseSelectionCallback, action);
  on_callback(list_, XmNmultipleSelectionCallback, action);
}

void ListBox::on_double_click(std::function<void()> action) {
  on_callback(list_, XmNdefaultActionCallback, [list = list_, action] {
    if (const int row = XmListGetKbdItemPos(list); row > 0 && !XmListPosSelected(list, row))
      XmListSelectPos(list, row, False);
    action();
  });
}

void ListBox::FillListWidget(const std::vector<std::string>& rows, bool several) {
  ListDeleteItems(list_);
  XtVaSetValues(list_, XmNselectionPolicy, several ? XmMULTIPLE_SELECT : XmBROWSE_SELECT, nullptr);
  ListAddItems(list_, rows, 0);
  if (rows.empty()) return;
  XmListSetPos(list_, 1);
  XmListSetKbdItemPos(list_, 1);
  if (!several) XmListSelectPos(list_, 1, False);
}

void ListBox::DeselectList() { XmListDeselectAllItems(list_); }

void ListBox::show(bool seen) { manage(box_, seen); }

std::vector<int> ListBox::QT7ListGetSelectedPos() const {
  int count = 0, *positions = nullptr;
  if (list_)
    XtVaGetValues(list_, XmNselectedPositionCount, &count, XmNselectedPositions, &positions,
                  nullptr);
  std::vector<int> rows(positions, positions + count);
  for (int& row : rows) --row;
  std::ranges::sort(rows);
  return rows;
}

}  // namespace qt7::qyd
