// Statements that build the main window's menus.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/macro/language/statement.h"
#include "qt7/gui/macro/macro_screens.h"

namespace qt7 {
namespace {

bool in_palette(const CatalogueEntry& entry) { return entry.flags[3] & kInPalette; }

int macrocmd_MENUA(const Statement& s) { return the_macro_screens().menu_MENUA(s.text(0)); }
int macrocmd_SEPARATOR(const Statement&) { return the_macro_screens().menu_SEPARATOR(); }
int macrocmd_ENDMENU(const Statement&) { return the_macro_screens().menu_ENDMENU(); }

int macrocmd_MENUB(const Statement& s) {
  PageButton button;
  if (const int error = menub_cpy(button, 0, s.text(1), s.text(0), "A", s.text(2), s.text(3)))
    return error;
  return the_macro_screens().menu_MENUB(button);
}

int macrocmd_ITEM(const Statement& s) {
  const int number = db_majorid(s.text(0));
  if (number < 0) return error_about(number, s.text(0));
  const int32_t code = s.text(1).empty() ? 0 : db_minorid(number, s.text(1));
  if (code < 0) return error_about(code, s.text(1));

  MenuItem item = {number, code, s.text(2), s.text(3), {}};
  if (code == op::kMacroPage || code == op::kMacroFile) {
    PageButton& button = item.button.emplace();
    if (const int error = menub_cpy(button, 0, s.text(2), "", "A", s.text(3), s.text(4)))
      return error;
    if (code == op::kMacroFile) button.kind = PageButton::kMacro;
    item.label = button.label.empty() ? button.name : button.label;
    item.hint = button.hint;
    return the_macro_screens().menu_ITEM(item);
  }
  const CatalogueCommand& command = *db_Cmd(number);
  const CatalogueEntry* entry = &command;
  if (code) entry = db_Option(number, code);
  if (code ? !in_palette(*entry) : std::ranges::none_of(command.options, in_palette))
    return kErrNotForMenu;
  if (item.label.empty()) item.label = entry->name;
  if (item.hint.empty()) item.hint = entry->hint;
  return the_macro_screens().menu_ITEM(item);
}

int macrocmd_SHOWPAGE(const Statement& s) {
  the_macro_screens().menu_MENUBset(leading_integer(s.text(0)));
  return kOk;
}

constexpr StatementRow kRows[] = {
    {"MENU_A", "W", macrocmd_MENUA},       {"ITEM", "I", macrocmd_ITEM},
    {"SEPARATOR", "", macrocmd_SEPARATOR}, {"ENDMENU", "", macrocmd_ENDMENU},
    {"MENU_B", "B", macrocmd_MENUB},       {"SHOWPAGE", "E", macrocmd_SHOWPAGE},
};

}  // namespace

std::span<const StatementRow> menu_statements() { return kRows; }

}  // namespace qt7
