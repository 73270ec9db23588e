#include "qt7/gui/frame/command_hints.h"

#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/toolkit/help/hint_line.h"

namespace qt7 {

void arm_llf_hint(int command, int option, std::string_view hint) {
  set_arm(db_llf(command, option), hint);
  show_arm(0);
}

void arm_activate(const CatalogueEntry* entry) {
  if (entry) arm_llf_hint(entry->command, entry->option, entry->hint);
}

void arm_uid(Widget, void* entry, void*) { arm_activate(static_cast<CatalogueEntry*>(entry)); }

}  // namespace qt7
