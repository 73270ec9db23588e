// Commands that choose how the printers print.
#pragma once

namespace qt7 {

void register_printer_handlers();

}  // namespace qt7
