// METAL: the sheet-metal measurements of the older language.
#pragma once

namespace qt7 {

void register_older_sheet_handlers();
void register_measurements_at_nominal();  // those of them that take their values from a feature

}  // namespace qt7
