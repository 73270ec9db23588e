// The hint line for a command of the catalogue.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct CatalogueEntry;

void arm_llf_hint(int command, int option, std::string_view hint);
void arm_activate(const CatalogueEntry* entry);   // its words and hint; null: nothing
void arm_uid(Widget, void* entry, void* reason);  // the same as a button's callback

}  // namespace qt7
