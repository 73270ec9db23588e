#include "blockmover/part_window.h"

#include <Xm/XmAll.h>

#include <vector>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7::blockmover {
namespace {

constexpr int kTitle = 1526, kHeading = 1549;

constexpr WidgetRow kParts[] = {
    {"", "BlockScreen", kPlain},
    {"partTITLE", "RecallTitle", kAction},
    {"partLISTSW", "BlockScreen", kPlain},
    {"partLISTSW.partLIST", "BlockPartList", kPaper},
    {"partCMDS", "Toolbar", kFrame},
    {"partCMDS.partESC", "Escape", kNo, "ESC.ICN"},
    {"partCMDS.partHELP", "Help", kAction, "HELP.ICN"},
    {"partCMDS.partOK", "OK", kYes, "OK.ICN"},
};

struct PartWindow {
  Widget shell = nullptr, list = nullptr;
  std::vector<std::string> items;
} window;

}  // namespace

void part_create() {
  window.shell = make_popup_shell("part_SHELL", GetTextPtr(kText20, kTitle));
  const Form form(window.shell, "part_FORM", kParts);
  show_fitted(form["partTITLE"], GetTextPtr(kText20, kHeading), kFont18);
  window.list = form["partLIST"];
  list_vFatter(window.list);
  list_vColor(window.list, "SBLLF", kGray, kWhite);
  manage(form.widget(), true);
}

void PartListUp(PartTable& parts) {
  window.items = parts.list_items();
  int chosen = 1;
  for (int row = 1; const std::string& item : window.items) {
    if (!parts.b_is_cut() && PartTable::name_in_item(item) == parts.current().name) chosen = row;
    ++row;
  }
  ListDeleteItems(window.list);
  ListAddItems(window.list, window.items, 0);
  widget_push(window.shell, window_cursor(kHandCursor), 200, 100);
  if (window.items.empty()) return;
  ListSelectPos(window.list, chosen, false);
  ListSetPos(window.list, chosen);
  GrabTheFocus(window.list);
}

void part_list_down() { widget_pop_with_those_above(window.shell); }

std::string selected_part() {
  for (int row = 1; const std::string& item : window.items)
    if (XmListPosSelected(window.list, row++)) return PartTable::name_in_item(item);
  return {};
}

}  // namespace qt7::blockmover
