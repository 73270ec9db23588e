#include "qyd/windows/part_load.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <memory>

#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qyd/station/labels.h"
#include "qyd/station/parts.h"
#include "qyd/station/state.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text { kTitle = 7, kSecondLine = 8, kHint = 384, kNameCaption = 385 };

constexpr struct {
  const char* color_class;
  int x, hint, items, pages;
} kArrows[] = {{"QydPageUp", 140, 4, 0, -1},
               {"QydUpArrow", 216, 5, -1, 0},
               {"QydDownArrow", 292, 6, 1, 0},
               {"QydPageDown", 368, 3, 0, 1}};

struct PartChoice {
  std::vector<std::string> names;
  ListPages pages;
  Widget list = nullptr, field = nullptr;

  void show() const {
    XmListSelectPos(list, pages.selected + 1, False);
    XmListSetPos(list, pages.top() + 1);
    text_set(field, "");
  }

  void take_selection() {
    int count = 0, *positions = nullptr;
    XtVaGetValues(list, XmNselectedPositionCount, &count, XmNselectedPositions, &positions,
                  nullptr);
    if (count) pages.selected = positions[0] - 1;
    text_set(field, "");
  }

  // A name that was typed counts before the one that happens to be marked.
  void load() const {
    const std::string typed = text_value(field);
    if (!typed.empty() && !CheckPart(typed)) return;
    load_part(typed.empty() ? names[pages.selected] : typed);
    FixButtons();
    close_window();
  }
};

Widget MakePartListWidget(Widget parent) {
  Widget list = XtVaCreateManagedWidget(
      "ListWidget", xmListWidgetClass, parent, XmNselectionPolicy, XmBROWSE_SELECT,
      XmNlistSizePolicy, XmCONSTANT, XmNrenderTable, window_font(kFixed14), XmNvisibleItemCount,
      ListPages::kItems, XmNlistSpacing, scaled(2), XmNlistMarginWidth, scaled(6),
      XmNlistMarginHeight, scaled(6), XmNdoubleClickInterval, 400, nullptr);
  move_to(list, {78, 78, 415, 0});
  colour(list, "QydRecallList");
  name_window(list);
  return list;
}

}  // namespace

void open_part_load() {
  const auto choice = std::make_shared<PartChoice>();
  const auto& names = choice->names = loadable_parts();
  if (names.empty()) return;
  const auto current = std::ranges::find(names, state().Selection);
  choice->pages = {static_cast<int>(names.size()),
                   current == names.end() ? 0 : static_cast<int>(current - names.begin())};
  const Action load = [choice] { choice->load(); };

  WorkWindow& window = open_window("load", kTitle, kHint);
  window.set_second_line(GetLabText(kSecondLine), "QydStatus");
  choice->list = MakePartListWidget(window.frame());
  ListAddItems(choice->list, names, 0);
  on_callback(choice->list, XmNbrowseSelectionCallback, [choice] { choice->take_selection(); });
  on_callback(choice->list, XmNdefaultActionCallback, [choice, load] {
    choice->take_selection();
    request(load);
  });
  MakeLabel(window.frame(), {78, 335, 110, 30}, GetLabText(kNameCaption), "QydWorkWindow", kFont14,
            Align::kLeft);
  choice->field =
      make_field(window.frame(), "GetPart", {192, 335, 301, 0}, kLongestPartName, [choice, load] {
        if (!text_value(choice->field).empty()) request(load);
      });
  for (const auto& arrow : kArrows)
    on_press(MakeButtonUI(window.toolbar(), arrow.x, WorkWindow::kButtonTop, arrow.color_class,
                          arrow.hint),
             [choice, &arrow] {
               arrow.pages ? choice->pages.turn(arrow.pages) : choice->pages.step(arrow.items);
               choice->show();
             });
  window.add_cancel(close_window);
  window.add_ok(load);
  window.show(choice->field);
  choice->show();
}

}  // namespace qt7::qyd
