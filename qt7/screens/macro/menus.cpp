#include "qt7/screens/macro/menus.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/frame/command_hints.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/macro/keyboard_entry.h"
#include "qt7/screens/macro/pages.h"

namespace qt7 {
namespace {

constexpr std::size_t kMenus = 10;
constexpr int kMostEntries = 29, kEntriesOfColumn = 20, kClosed = -1, kPictureSize = 42;
constexpr int kByNameText = 1217, kPicturesText = 1218;

struct PullDown {
  Widget pane = nullptr;  // null: it had no entries
  std::string picture, first_label;
};

struct Menus {
  std::array<Widget, kMenus> menu_A = {}, menu_B = {};
  std::vector<PullDown> pull_downs;
  std::vector<PageButton> menu_b1;
  int item_idx = kClosed;  // entries of the pull-down that is being filled
};
Menus menus;

Widget make_cascade(const char* name, std::size_t slot) {
  Widget button =
      XtVaCreateWidget(format_text("%s%zu", name, slot).c_str(), xmCascadeButtonWidgetClass,
                       main_part("mainMENUBAR"), XmNlabelType, XmPIXMAP, XmNmarginWidth, 0,
                       XmNmarginHeight, 0, XmNrecomputeSize, False, XmNwidth, scaled(kPictureSize),
                       XmNheight, scaled(kPictureSize), nullptr);
  name_window(button);
  return button;
}

void set_icon(Widget button, const char* color_class, std::string_view picture) {
  SetPixmapFGBG(button, color_class, picture, kIconStandard, kWhite, kBlue);
}

const PageButton* find_button(std::string PageButton::*field, const std::string& value) {
  const auto found = std::ranges::find(menus.menu_b1, value, field);
  return found == menus.menu_b1.end() ? nullptr : &*found;
}

void press(PageButton button) {
  if (!learning()) return;
  if (button.kind == PageButton::kMacro) return void(macrob_activate(button.name));
  if (button.picture.empty() && !menus.menu_b1.empty()) {
    const PageButton* same = find_button(&PageButton::name, button.name);
    button.picture = (same ? *same : menus.menu_b1.front()).picture;
  }
  if (pages_act()) page1_activate(button);
}

void activate(const MenuItem& item) {
  if (!learning()) return;
  if (item.button) return press(*item.button);
  if (const int result = the_learn_screens().pal_activate(item.command, item.option); result < 0)
    show_error(result);
}

// 0 with the name of the next entry, or why there is none.
int next_entry(const char* kind, std::string& name) {
  if (menus.item_idx == kClosed) return kErrNoMenuOpen;
  if (menus.item_idx == kMostEntries) return kErrMenuFull;
  name = format_text("%s_%zu_%d", kind, menus.pull_downs.size() - 1, ++menus.item_idx);
  return kOk;
}

// A pull-down has no words of its own: it is called like the page with its picture.
void name_pull_down(std::size_t slot) {
  const PullDown& menu = menus.pull_downs[slot];
  const PageButton* page = find_button(&PageButton::picture, menu.picture);
  set_tool_tip(menus.menu_A[slot], page ? page->label : menu.first_label);
}

void show_buttons(bool a, bool b) {
  for (std::size_t slot = 0; slot < kMenus; ++slot) {
    const bool has_menu = slot < menus.pull_downs.size() && menus.pull_downs[slot].pane;
    if (a && has_menu) name_pull_down(slot);
    manage(menus.menu_A[slot], a && has_menu);
    manage(menus.menu_B[slot], b && slot < menus.menu_b1.size());
  }
}

void menu_init() {
  menus = {};
  for (std::size_t slot = 0; slot < kMenus; ++slot) {
    menus.menu_A[slot] = make_cascade("menu_A", slot);
    Widget button = menus.menu_B[slot] = make_cascade("menu_B", slot);
    on_press(button, [slot] { press(menus.menu_b1[slot]); });
    on_pointer_entry(
        button, [slot] { arm_llf_hint(cmd::kMacro, op::kMacroPage, menus.menu_b1[slot].hint); });
  }
}

}  // namespace

int menu_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_LEAVE | QT_ENDSESSION;
  if (command == QT_INIT) menu_init();
  if (command == QT_LEAVE && p_is('K')) key_set();  // a pull-down may have changed the units
  if (command == QT_ENDSESSION) show_buttons(false, false);
  return result;
}

int menu_MENUA(std::string_view picture) {
  const std::size_t slot = menus.pull_downs.size();
  if (slot == kMenus) return kErrTooManyMenus;
  if (menus.item_idx != kClosed) return kErrMenuStillOpen;
  set_icon(menus.menu_A[slot], "MainPowerPB", picture);
  std::string name = format_text("menu_APANE%zu", slot);
  Widget pane = XmCreatePulldownMenu(main_part("mainMENUBAR"), name.data(), nullptr, 0);
  name_window(pane);
  SetLabelFGBG(pane, "MainPowerPULL", kAddLabel, kBlack, kGray);
  XtVaSetValues(menus.menu_A[slot], XmNsubMenuId, pane, nullptr);
  menus.pull_downs.push_back({pane, std::string(picture), ""});
  menus.item_idx = 0;
  return kOk;
}

int menu_ITEM(const MenuItem& item) {
  std::string name;
  if (const int error = next_entry("item", name)) return error;
  PullDown& menu = menus.pull_downs.back();
  if (menu.first_label.empty()) menu.first_label = item.label;
  Widget entry = XtVaCreateManagedWidget(name.c_str(), xmPushButtonGadgetClass, menu.pane,
                                         XmNlabelString, xms_OneString(item.label), XmNrenderTable,
                                         window_font(kFont14), XmNmarginWidth, scaled(8), nullptr);
  on_press(entry, [item] { activate(item); });
  on_callback(entry, XmNarmCallback,
              [item](void*) { arm_llf_hint(item.command, item.option, item.hint); });
  return kOk;
}

int menu_SEPARATOR() {
  std::string name;
  if (const int error = next_entry("separator", name)) return error;
  XtCreateManagedWidget(name.c_str(), xmSeparatorGadgetClass, menus.pull_downs.back().pane, nullptr,
                        0);
  return kOk;
}

int menu_ENDMENU() {
  if (menus.pull_downs.empty()) return kErrNoMenuOpen;
  Widget& pane = menus.pull_downs.back().pane;
  if (menus.item_idx == 0) XtDestroyWidget(std::exchange(pane, nullptr));
  if (menus.item_idx > kEntriesOfColumn)
    XtVaSetValues(pane, XmNpacking, XmPACK_COLUMN, XmNnumColumns, 2, nullptr);
  menus.item_idx = kClosed;
  return kOk;
}

int menu_MENUB(const PageButton& button) {
  const std::size_t slot = menus.menu_b1.size();
  if (slot == kMenus) return kErrTooManyMenus;
  set_icon(menus.menu_B[slot], "MainIconPB", button.picture);
  set_tool_tip(menus.menu_B[slot], button.label);
  menus.menu_b1.emplace_back(button).number = static_cast<int>(slot);
  return kOk;
}

void menu_MENUBset(int number) {
  if (number < 1 || number > static_cast<int>(menus.menu_b1.size())) return;
  if (const PageButton& button = menus.menu_b1[number - 1]; button.kind == PageButton::kPage)
    page1_activate(button);
}

void menuab_set(bool by_name) {
  MN_by_name.set(by_name);
  Widget mode = main_part("mainMODE");
  set_icon(mode, by_name ? "MainModeA" : "MainModeB", by_name ? "A_MODE.ICN" : "B_MODE.ICN");
  set_caption(mode, GetTextPtr(kText20, by_name ? kByNameText : kPicturesText));
  if (cv()->LearnMode == kIdleMode) return;
  show_buttons(by_name, !by_name);
  if (restore_page()) return;
  const auto first = std::ranges::find(menus.menu_b1, PageButton::kPage, &PageButton::kind);
  by_name || first == menus.menu_b1.end() ? p_down("menuab_set") : page1_activate(*first);
}

void menuab_switch(bool to_other) { menuab_set(static_cast<bool>(MN_by_name) != to_other); }

}  // namespace qt7
