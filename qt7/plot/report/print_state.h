// Where print requests go now, and how printers are set up.
#pragma once
#include "qt7/ipc/messages/print_messages.h"

namespace qt7 {

enum PrintTarget : int { kIntoFile = -1, kUsualPrinter = 3 };  // else 2 * printer + 6
extern int CurrPrRedirect;

int send_printer_setup(const char* caller, const spool::PrinterSetup& request);

}  // namespace qt7
