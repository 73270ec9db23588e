#include "qt7/gui/toolkit/popups/select_menu.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/toolkit_host.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostItems = 25;
constexpr int kMargin = 10, kLetterWidth = 10, kSquare = 40, kRightmost = 770, kLowest = 570;

struct SelectMenu {
  Widget shell = nullptr, board = nullptr, escape = nullptr, ok = nullptr;
  std::vector<Widget> buttons;
  std::vector<bool> flags;
  bool multi = false;
  MultiAnswer answer;  // none: the menu is closed
};
SelectMenu menu;

void menu_counter(JogKey);

void show_flags() {
  for (std::size_t i = 0; i < menu.flags.size(); ++i)
    SetLabelFGBG(menu.buttons[i], menu.flags[i] ? "PPVButtonON" : "PPVButtonOFF", kReplaceLabel,
                 kBlack, menu.flags[i] ? kGreen : kGray);
}

void press_item(std::size_t item) {
  if (!menu.multi) menu.flags.assign(menu.flags.size(), false);
  menu.flags[item].flip();
  show_flags();
}

void close(char letter) {
  const MultiAnswer answer = std::exchange(menu.answer, {});
  if (!answer) return;
  question_answered();
  the_toolkit_host().give_back_jog_keys(menu_counter);
  widget_pop_with_those_above(menu.shell);
  answer(letter, std::vector<bool>(menu.flags));  // a copy: the answer may open the next menu
}

void menu_counter(JogKey) { close('o'); }

Widget add_button(const std::string& name) {
  Widget button = XtVaCreateManagedWidget(name.c_str(), xmPushButtonWidgetClass, menu.board,
                                          XmNmarginWidth, 0, XmNmarginHeight, 0, nullptr);
  name_window(button);
  return button;
}

Widget add_command(char letter) {
  const bool ok = letter == 'o';
  const char* icon = ok ? "OK.ICN" : "ESC.ICN";
  Widget button = add_button(ok ? "menuOK" : "menuESC");
  SetPixmapFGBG(button, ok ? "OK" : "Escape", icon, kIconStandard, kWhite, ok ? kGreen : kRed);
  set_tool_tip(button, GetTextPtr(kText20, usual_button_text(icon)));
  let_return_press(button);
  on_press(button, [letter] { close(letter); });
  return button;
}

// Once: the toolkit keeps some memory of every window that it has made.
void menuSHELL_create() {
  menu.shell = XtVaCreatePopupShell("menu_SHELL", overrideShellWidgetClass, toolkit().mainwin,
                                    XmNborderWidth, 2, nullptr);
  menu.board =
      XtVaCreateManagedWidget("menu_FORM", xmBulletinBoardWidgetClass, menu.shell, XmNmarginWidth,
                              0, XmNmarginHeight, 0, XmNresizePolicy, XmRESIZE_NONE, nullptr);
  SetLabelFGBG(menu.board, "PPVMenu", kAddLabel, kBlack, kGray);
  for (std::size_t i = 0; i < kMostItems; ++i) {
    menu.buttons.push_back(add_button("menuITEM" + std::to_string(i)));
    on_press(menu.buttons[i], [i] { press_item(i); });
  }
  menu.escape = add_command('e');
  menu.ok = add_command('o');
}

// The board would refuse to move a managed button beyond the size of the last menu.
void show_at(Widget button, int x, int y, int width, int height) {
  place(button, x, y, width, height);
  manage(button, true);
}

void item_manage(int window_x, int window_y, const MenuLabels& labels, bool vertical) {
  const std::size_t count = menu.flags.size();
  int longest = 0;
  for (std::size_t i = 0; i < count; ++i)
    longest = std::max(longest, static_cast<int>(labels[i].size()));
  const int width = std::max(kLetterWidth * longest, vertical ? 140 : kSquare);
  const int height = vertical ? 27 : kSquare;
  const int gap = vertical ? 5 : count > 10 ? 2 : kMargin;
  int x = vertical ? kMargin : gap, y = kMargin;
  for (Widget button : p_GetChildren(menu.board)) manage(button, false);
  for (std::size_t i = 0; i < count; ++i) {
    if (labels[i].empty()) continue;
    show_at(menu.buttons[i], x, y, width, height);
    LabelSetString(menu.buttons[i], labels[i]);
    vertical ? y += height + gap : x += width + gap;
  }
  if (!vertical) x += 2 * gap;
  show_at(menu.escape, x, y, kSquare, kSquare);
  x = vertical ? kMargin + width - kSquare : x + gap + kSquare;
  show_at(menu.ok, x, y, kSquare, kSquare);

  const int all_width = x + kSquare + (vertical ? kMargin : gap);
  const int all_height = y + kSquare + (vertical ? gap : kMargin);
  for (Widget part : {menu.board, menu.shell})
    XtVaSetValues(part, XmNwidth, scaled(all_width), XmNheight, scaled(all_height), nullptr);
  show_flags();
  widget_push(menu.shell, window_cursor(kHandCursor),
              std::max(0, std::min(window_x, kRightmost - all_width)),
              std::max(0, std::min(window_y, kLowest - all_height)));
  GrabTheFocus(menu.ok);
  the_toolkit_host().take_jog_keys("menu_counter", menu_counter, false);
}

void open_multi(int x, int y, const MenuLabels& labels, bool vertical, std::vector<bool> flags,
                MultiAnswer answer, bool multi = true) {
  close('e');
  if (!menu.shell) menuSHELL_create();
  flags.resize(std::min(labels.size(), kMostItems));
  menu.flags = std::move(flags);
  menu.multi = multi;
  menu.answer = std::move(answer);
  item_manage(x, y, labels, vertical);
}

void open_select(int x, int y, const MenuLabels& labels, bool vertical, int current,
                 SelectAnswer answer) {
  std::vector<bool> flags(labels.size());
  if (current >= 0 && current < static_cast<int>(flags.size())) flags[current] = true;
  const auto tell = [current, answer](char letter, const std::vector<bool>& chosen) {
    const auto found = std::find(chosen.begin(), chosen.end(), true);
    answer(letter, found == chosen.end() ? current : static_cast<int>(found - chosen.begin()));
  };
  open_multi(x, y, labels, vertical, flags, tell, false);
}

}  // namespace

void hmenu_select(int x, int y, const MenuLabels& labels, int current, SelectAnswer answer) {
  open_select(x, y, labels, false, current, std::move(answer));
}
void vmenu_select(int x, int y, const MenuLabels& labels, int current, SelectAnswer answer) {
  open_select(x, y, labels, true, current, std::move(answer));
}
void hmenu_multi(int x, int y, const MenuLabels& labels, std::vector<bool> flags,
                 MultiAnswer answer) {
  open_multi(x, y, labels, false, std::move(flags), std::move(answer));
}
void vmenu_multi(int x, int y, const MenuLabels& labels, std::vector<bool> flags,
                 MultiAnswer answer) {
  open_multi(x, y, labels, true, std::move(flags), std::move(answer));
}

}  // namespace qt7
