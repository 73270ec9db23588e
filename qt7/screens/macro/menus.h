// The menu bar, as macros define it. In mode A its pictures open menus of names, in mode B pages of
// pictures. The functions for the statements answer 0 or an error.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/gui/macro/macro_screens.h"

namespace qt7 {

int menu_hook(int32_t command, int result, int32_t& subscription);

int menu_MENUA(std::string_view picture);
int menu_ITEM(const MenuItem&);
int menu_SEPARATOR();
int menu_ENDMENU();
int menu_MENUB(const PageButton&);
void menu_MENUBset(int number);  // opens the page of that button, counted from 1

// Nothing of the menus is shown while no program is learned.
void menuab_set(bool by_name);
void menuab_switch(bool to_other);

}  // namespace qt7
