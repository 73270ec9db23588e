#include "qt7/screens/common/scroll_list.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <vector>

#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"

namespace qt7 {
namespace {

constexpr int kBarWidth = 35;

}  // namespace

void ScrollList::create(Widget list, Widget bar, int rows) {
  list_ = list, bar_ = bar, window_.rows = rows;
  XtVaSetValues(bar, XmNwidth, scaled(kBarWidth), nullptr);
  for (const char* name : {XmNvalueChangedCallback, XmNdragCallback})
    on_callback(bar, name, [this](void* reason) {
      // The slider's size keeps the bar from the last values, but not the window from the last
      // rows.
      const int value = static_cast<XmScrollBarCallbackStruct*>(reason)->value;
      scroll_to(value == last_bar_value() ? window_.total : value);
    });
  for (const bool twice : {false, true})
    on_callback(list, twice ? XmNdefaultActionCallback : XmNbrowseSelectionCallback,
                [this, twice](void* reason) {
                  const int item = static_cast<XmListCallbackStruct*>(reason)->item_position;
                  if (!window_.shows(window_.begin + item - 1)) return;
                  selected_ = window_.begin + item - 1;
                  clicked(selected_, twice);
                });
  XtAddEventHandler(
      list, ButtonPressMask, False,
      [](Widget, XtPointer data, XEvent* event, Boolean*) {
        auto& view = *static_cast<ScrollList*>(data);
        if (event->xbutton.button == Button4) view.scroll_to(view.window_.value - 1);
        if (event->xbutton.button == Button5) view.scroll_to(view.window_.value + 1);
      },
      this);
}

int ScrollList::slider_size() const {
  const int rows = window_.rows, total = std::max(window_.total, 1);
  return total <= rows ? total : (rows * rows + total - 1) / total + 1;
}

int ScrollList::last_bar_value() const { return std::max(window_.total, 1) + 1 - slider_size(); }

void ScrollList::show(int total) {
  window_ = {.rows = window_.rows, .total = total};
  selected_ = 0;
  XtVaSetValues(bar_, XmNminimum, 1, XmNmaximum, std::max(total, 1) + 1, XmNsliderSize,
                slider_size(), XmNvalue, 1, XmNpageIncrement, window_.rows, nullptr);
  display(window_.rows);
}

void ScrollList::set_value(int row) {
  selected_ = std::clamp(row, 1, std::max(window_.total, 1));
  scroll_to(selected_);
}

void ScrollList::select(int row) {
  if (!window_.shows(row)) return set_value(row);
  selected_ = row;
  display(0);
}

void ScrollList::scroll_to(int value) {
  const int moved = window_.move_to(value);
  XtVaSetValues(bar_, XmNvalue, std::min(window_.value, last_bar_value()), nullptr);
  display(moved);
}

void ScrollList::display(int moved) {
  if (moved == 1) {
    XmListDeletePos(list_, 1);
    XmListAddItemUnselected(list_, xms_OneString(row_text(window_.end())), 0);
  } else if (moved == -1) {
    XmListDeletePos(list_, 0);
    XmListAddItemUnselected(list_, xms_OneString(row_text(window_.begin)), 1);
  } else if (moved) {
    std::vector<std::string> texts;
    for (int row = window_.begin; row <= window_.end(); ++row) texts.push_back(row_text(row));
    ListDeleteItems(list_);
    ListAddItems(list_, texts, 0);
  }
  XmListDeselectAllItems(list_);
  if (window_.shows(selected_)) ListSelectPos(list_, selected_ - window_.begin + 1, false);
}

}  // namespace qt7
