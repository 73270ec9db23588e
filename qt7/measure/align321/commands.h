// The A321 commands: an alignment program is called, started, aligns, and ends when it fits.
#pragma once

namespace qt7 {

void register_321_handlers();

}  // namespace qt7
