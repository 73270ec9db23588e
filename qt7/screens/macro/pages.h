// The page of twelve picture buttons in the work area. Each kind of menu remembers its own page,
// and the one that was opened from it.
#pragma once
#include <string_view>

#include "qt7/gui/macro/page_file.h"

namespace qt7 {

void page_create();

// A menu opens its page, whatever the gate says. A page that can't be shown is reported, and the
// one before stays as it was.
void page1_activate(const PageButton&);
bool restore_page();  // that of the menus in use; false when they have none

// While a macro runs the gate is closed, and no button of a page or for a page acts.
void SetPageOn(bool on);
bool pages_act();
std::string_view CpyPageName();

}  // namespace qt7
