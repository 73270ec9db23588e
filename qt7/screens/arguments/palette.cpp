#include "qt7/screens/arguments/palette.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/command_hints.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/screens/arguments/argument_screen.h"

namespace qt7 {
namespace {

constexpr std::size_t kMostPalettes = 40, kMostOptions = 30, kMostInOneColumn = 18;
constexpr int kLeft = 620, kTop = 75, kBorders = 4;
constexpr int kLeastWidth = 140, kMargin = 10, kRow = 25, kAroundWord = 22;
constexpr int kTitleHeight = 26, kButtonSize = 40, kAroundRows = 90;

struct Palette {
  CatalogueCommand* command = nullptr;
  Widget shell = nullptr;
  std::vector<Widget> toggles;
};
std::vector<Palette> pal_ACTIVE;
XtTranslations double_click = nullptr;

struct LastClick {
  Widget toggle = nullptr;
  Time time = 0;
  bool is_second = false;
} click;

std::vector<CatalogueOption*> shown_options(CatalogueCommand& command) {
  std::vector<CatalogueOption*> shown;
  for (CatalogueOption& option : command.options)
    if ((option.flags[3] & kInPalette) && shown.size() < kMostOptions) shown.push_back(&option);
  return shown;
}

std::size_t box_OptToIndex(CatalogueCommand& command, const CatalogueOption* option) {
  const std::vector<CatalogueOption*> shown = shown_options(command);
  const auto found = std::ranges::find(shown, option);
  return found == shown.end() ? 0 : found - shown.begin();
}

int choose(CatalogueOption& option, const char* word) {
  db_Cmd(option.command)->current_option = &option;
  arm_activate(&option);
  return open_arguments(option.command, option.option, word);
}

// At every release of the button. A translation for two clicks would swallow the single ones.
void pal_double(Widget toggle, XEvent* event, String*, Cardinal*) {
  const Time now = event->xbutton.time;
  click.is_second = toggle == click.toggle &&
                    now - click.time <= static_cast<Time>(XtGetMultiClickTime(toolkit().display));
  click.toggle = click.is_second ? nullptr : toggle;
  click.time = now;
  if (!click.is_second) return;
  // On a later turn, since this may be served while the screen of the first click comes up.
  AddCall("pal_double", [option = static_cast<CatalogueOption*>(WidgetGetUserData(toggle))] {
    const int result = choose(*option, "unmanage");
    result < 0 ? void(show_error(result)) : accept_arguments();
  });
}

void PalToggle(Widget toggle, CatalogueOption& option) {
  if (std::exchange(click.is_second, false) || !XmToggleButtonGetState(toggle)) return;
  if (const int result = choose(option, "manage"); result < 0) show_error(result);
}

void pal_popdown(const CatalogueCommand* command) {
  const auto found = std::ranges::find(pal_ACTIVE, command, &Palette::command);
  if (found == pal_ACTIVE.end()) return;
  Widget shell = found->shell;
  pal_ACTIVE.erase(found);
  XtPopdown(shell);
  XtDestroyWidget(shell);
}

// --- Building one

Widget add_part(Widget parent, const std::string& name, WidgetClass kind, const char* color_class) {
  Widget part = XtVaCreateManagedWidget(name.c_str(), kind, parent, XmNrecomputeSize, False,
                                        XmNmarginWidth, 0, XmNmarginHeight, 0, nullptr);
  SetLabelFGBG(part, color_class, kAddLabel, kBlack, kGray);
  name_window(part);
  return part;
}

// The option without a word is named like its command.
std::string word_of(const CatalogueOption& option) {
  return option.name.empty() ? db_major(option.command) + "/" : option.name;
}

Widget add_toggle(Widget box, CatalogueOption& option) {
  Widget toggle = add_part(box, "TOGGLEB_" + option.name, xmToggleButtonWidgetClass, "ArgPalette");
  LabelSetString(toggle, word_of(option));
  XtVaSetValues(toggle, XmNselectColor, palette_color(kBlue), XmNindicatorType, XmONE_OF_MANY_ROUND,
                XmNindicatorSize, scaled(14), XmNalignment, XmALIGNMENT_BEGINNING,
                XmNhighlightOnEnter, True, XmNhighlightThickness, 1, XmNshadowThickness, 0,
                nullptr);
  set_font(toggle, kFont12);
  WidgetSetUserData(toggle, &option);
  XtOverrideTranslations(toggle, double_click);
  on_pointer_entry(toggle, [&option] { arm_activate(&option); });
  // Not its change: the option that is marked already must open too.
  on_callback(toggle, XmNdisarmCallback, [toggle, &option](void*) { PalToggle(toggle, option); });
  return toggle;
}

// Answers the width of its columns.
int pal_addoptions(Widget box, Palette& palette, std::size_t rows) {
  const std::vector<CatalogueOption*> shown = shown_options(*palette.command);
  int x = 0;
  for (std::size_t first = 0; first < shown.size(); first += rows) {
    const std::size_t end = std::min(first + rows, shown.size());
    int width = 0;
    for (std::size_t i = first; i < end; ++i)
      width = std::max(
          width, unscaled(text_width(window_font(kFont12), word_of(*shown[i]))) + kAroundWord);
    for (std::size_t i = first; i < end; ++i)
      place(palette.toggles.emplace_back(add_toggle(box, *shown[i])), x,
            static_cast<int>(i - first) * kRow, width, kRow);
    x += width;
  }
  return x;
}

Widget add_button(Widget form, const std::string& name, const char* color_class, const char* icon) {
  Widget button = add_part(form, name, xmPushButtonWidgetClass, color_class);
  XtVaSetValues(button, XmNlabelType, XmPIXMAP, XmNhighlightThickness, 0, XmNtraversalOn, False,
                nullptr);
  SetPixmapFGBG(button, color_class, icon, kIconStandard, kWhite, kBlue);
  set_tool_tip(button, GetTextPtr(kText20, usual_button_text(icon)));
  return button;
}

void pal_addcmdbuttons(Widget form, CatalogueCommand& command, int y, int width) {
  place(add_part(form, "SEPARATOB_" + command.name, xmSeparatorWidgetClass, "ArgPalette"), 0, y,
        width, 2);
  Widget esc = add_button(form, "ESC_" + command.name, "Escape", "ESC.ICN");
  Widget help = add_button(form, "HELP_" + command.name, "Help", "HELP.ICN");
  place(esc, kMargin, y + 5, kButtonSize, kButtonSize);
  place(help, width - kMargin - kButtonSize, y + 5, kButtonSize, kButtonSize);
  on_press(esc, [&command] { pal_popdown(&command); });
  on_press(help, [&command] {
    help_entry(str_cmd_opt(command.command, command.current_option->option));
  });
}

Palette pal_create(CatalogueCommand& command) {
  Palette palette{&command, make_popup_shell((command.name + "_SHELL").c_str(), command.name), {}};
  Widget form =
      add_part(palette.shell, command.name + "_FORM", xmBulletinBoardWidgetClass, "ArgPalette");
  Widget frame = add_part(form, "FRAME_" + command.name, xmFrameWidgetClass, "ArgPaletteTitleF");
  Widget title = add_part(frame, command.name, xmLabelWidgetClass, "ArgPaletteTitle");
  LabelSetString(title, command.name);
  set_font(title, kFont14);
  Widget box = add_part(form, command.name, xmRowColumnWidgetClass, "ArgPalette");
  XtVaSetValues(box, XmNradioBehavior, True, XmNisHomogeneous, False, nullptr);
  XtVaSetValues(box, XmNpacking, XmPACK_NONE, XmNresizeWidth, False, XmNresizeHeight, False,
                XmNadjustLast, False, nullptr);

  const std::size_t count = shown_options(command).size();
  const bool two_columns = count > kMostInOneColumn;
  const int rows = static_cast<int>(two_columns ? (count + 1) / 2 : count);
  const int columns_width = pal_addoptions(box, palette, rows);
  const int width = std::max(columns_width + kMargin, kLeastWidth);
  const int height = rows * kRow + kAroundRows, rows_top = kTitleHeight + kMargin;
  place(frame, kMargin, kMargin / 2, width - 2 * kMargin, kTitleHeight);
  place(box, kMargin / 2, rows_top, columns_width, rows * kRow);
  pal_addcmdbuttons(form, command, rows_top + rows * kRow + 4, width);
  for (Widget whole : {form, palette.shell})
    XtVaSetValues(whole, XmNwidth, scaled(width), XmNheight, scaled(height), nullptr);
  // Beside the argument screen, which a double click must not find under its second press.
  widget_popup(palette.shell, XtGrabNone, std::min(kLeft, kLayoutWidth - kBorders - width),
               std::min(kTop, kLayoutHeight - height));
  return palette;
}

}  // namespace

void var_trans_init() {
  static XtActionsRec actions[] = {{const_cast<char*>("pal_double"), pal_double}};
  XtAppAddActions(toolkit().context, actions, XtNumber(actions));
  double_click = XtParseTranslationTable("<Btn1Up>: pal_double() Select() Disarm()");
}

int pal_activate(int number, int32_t code) {
  CatalogueCommand* command = db_Cmd(number);
  CatalogueOption* option = code ? db_Option(number, code) : nullptr;
  if (!command || command->options.empty() || (code && !option)) return kErrOptionNumber;
  const std::vector<CatalogueOption*> shown = shown_options(*command);
  if (option) command->current_option = option;
  if (!command->current_option)
    command->current_option = shown.empty() ? &command->options[0] : shown[0];
  // An option that no palette shows can still be asked for by its name.
  const bool not_shown = std::ranges::count(shown, command->current_option) == 0;
  if (shown.empty() || (option && not_shown)) return choose(*command->current_option, "manage");
  if (shown.size() == 1) return choose(*shown[0], "manage");
  if (not_shown) command->current_option = shown[0];

  auto palette = std::ranges::find(pal_ACTIVE, command, &Palette::command);
  if (palette == pal_ACTIVE.end()) {
    if (pal_ACTIVE.size() == kMostPalettes) return kErrTooManyPalettes;
    const Palette made = pal_create(*command);
    palette = pal_ACTIVE.insert(pal_ACTIVE.end(), made);
  }
  XMapRaised(toolkit().display, XtWindow(palette->shell));
  Widget selected = palette->toggles[box_OptToIndex(*command, command->current_option)];
  if (XmToggleButtonGetState(selected)) return choose(*command->current_option, "manage");
  for (Widget toggle : palette->toggles) XmToggleButtonSetState(toggle, toggle == selected, False);
  return kMacroWaits;
}

void pal_down() {
  for (const Palette& palette : pal_ACTIVE) XtUnmapWidget(palette.shell);
  arg_popdown();
}

void pal_up() {
  for (const Palette& palette : pal_ACTIVE) XtMapWidget(palette.shell);
}

void pal_destroy() {
  while (!pal_ACTIVE.empty()) pal_popdown(pal_ACTIVE.back().command);
  arg_popdown();
}

}  // namespace qt7
