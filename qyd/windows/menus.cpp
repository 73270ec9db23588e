#include "qyd/windows/menus.h"

#include <X11/Intrinsic.h>

#include <algorithm>
#include <memory>

#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/password.h"
#include "qyd/station/labels.h"
#include "qyd/station/server_link.h"
#include "qyd/windows/main_window.h"
#include "qyd/windows/status_window.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text { kPauseAskedFor = 167, kStateName = 294, kChooseHint = 381, kPauseHint = 382 };

enum class OkCloses { kAlways, kWithAChoice, kAsTheOptionSays };

constexpr struct MenuRow {
  Menu menu;
  const char* name;
  int title, hint;
  OkCloses ok_closes;
} kMenus[] = {
    {Menu::kExecute, "execute", 11, kChooseHint, OkCloses::kWithAChoice},
    {Menu::kPause, "pause", 14, kPauseHint, OkCloses::kAlways},
    {Menu::kProgram, "program", 25, kChooseHint, OkCloses::kAsTheOptionSays},
    {Menu::kUtilities, "utilities", 21, kChooseHint, OkCloses::kAsTheOptionSays},
    {Menu::kService, "service", 41, kChooseHint, OkCloses::kAsTheOptionSays},
    {Menu::kFiles, "files", 62, kChooseHint, OkCloses::kAsTheOptionSays},
};
const MenuRow& row_of(Menu menu) { return *std::ranges::find(kMenus, menu, &MenuRow::menu); }

constexpr int kCellWidth = 184, kCellHeight = 99, kPicture = 58, kGrowth = 3;

struct OptionButton {
  const Option* option = nullptr;
  Widget button = nullptr, caption = nullptr;
  Rectangle picture = {};

  void show_chosen(bool chosen) const {
    const int more = chosen ? kGrowth : 0;
    move_to(button, {picture.x - more, picture.y - more, picture.width + 2 * more,
                     picture.height + 2 * more});
    colour(caption, chosen                              ? "QydButtonSel"
                    : option->row == Option::kInToolbar ? "QydWorkToolbar"
                                                        : "QydButtonNSel");
  }
};

OptionButton make_option(WorkWindow& window, const Option& option) {
  const bool in_toolbar = option.row == Option::kInToolbar;
  Widget parent = in_toolbar ? window.toolbar() : window.frame();
  const int left = 10 + option.column / 2 * kCellWidth, top = 75 + option.row / 2 * kCellHeight;
  const Rectangle picture =
      in_toolbar ? Rectangle{left, WorkWindow::kButtonTop + kGrowth, kPicture, kPicture}
                 : Rectangle{left + (kCellWidth - kPicture) / 2, top, kPicture, kPicture};
  const Rectangle caption = in_toolbar
                                ? Rectangle{left + kPicture + 8, picture.y + 12, 140, 34}
                                : Rectangle{left + 2, top + kPicture + 5, kCellWidth - 4, 26};
  const OptionButton made = {
      &option, MakeButtonUI(parent, picture.x, picture.y, option.color_class, option.hint),
      MakeLabel(parent, caption, GetLabText(option.hint), "QydButtonNSel", kFont14,
                in_toolbar ? Align::kLeft : Align::kCentre),
      picture};
  made.show_chosen(false);
  if (!option.act || (option.usable && !option.usable())) {
    set_usable(made.button, false);
    if (!in_toolbar) colour(made.caption, "QydPale");
  }
  return made;
}

void carry_out(const MenuRow& menu, const Option* option) {
  const bool checked = option && (!option->check || option->check());
  if (checked && Password(option->right)) option->act();
  const bool closes = menu.ok_closes == OkCloses::kAlways ||
                      (menu.ok_closes == OkCloses::kWithAChoice && option) ||
                      (checked && option->closes);
  if (closes) close_window();
}

struct MenuWindow {
  WorkWindow& window;
  Widget first = nullptr;  // of the options that can be chosen
};

MenuWindow make_menu(Menu menu) {
  const MenuRow& row = row_of(menu);
  WorkWindow& window = open_window(row.name, row.title, row.hint);
  const auto chosen = std::make_shared<OptionButton>();
  Widget first = nullptr;
  for (const Option& option : all_options()) {
    if (option.menu != menu || (option.offered && !option.offered())) continue;
    const OptionButton made = make_option(window, option);
    if (!first && XtIsSensitive(made.button)) first = made.button;
    on_press(made.button, [&window, chosen, made] {
      if (is_busy()) return;
      if (chosen->option) chosen->show_chosen(false);
      (*chosen = made).show_chosen(true);
      window.set_focus(nullptr);
      window.focus();
    });
  }
  window.add_cancel(close_window);
  window.add_ok([&row, chosen] {
    if (!chosen->option) PaintWinfo(0);  // the hint says again what is missing
    carry_out(row, chosen->option);
  });
  return {window, first};
}

}  // namespace

void open_menu(Menu menu) {
  const auto [window, first] = make_menu(menu);
  if (menu == Menu::kExecute || menu == Menu::kProgram) window.add_merge_line(0);
  window.show(first);  // OK does nothing until something is chosen
}

void open_pause_window() {
  const std::string before = run_state_text();
  const bool sent = measuring().pause();
  WorkWindow& window = make_menu(Menu::kPause).window;
  window.add_line(0, "", sent ? GetLabText(kPauseAskedFor) : "");
  window.add_line(1, GetLabText(kStateName), before);
  window.add_merge_line(2);
  window.show();
}

bool is_pause_window_open() {
  return current_window() && current_window()->name() == row_of(Menu::kPause).name;
}

}  // namespace qt7::qyd
