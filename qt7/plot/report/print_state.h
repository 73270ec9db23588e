// Where print requests go now, and how printers are set up.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

enum PrintTarget : int { kIntoFile = -1, kUsualPrinter = 3 };  // else 2 * printer + 6
extern int CurrPrRedirect;

// The data of a set-up request to a printer's driver.
struct PrinterSetup {
  int32_t sub_command = 0;  // 0 page feeds of a run, 1 paper and feeds of plots
  int32_t printer = 0;
  int32_t program_ends = 0, page_feed = 0;  // of a run
  int32_t unused1 = 0;
  int32_t plot_feeds = 0;
  int32_t unused2[16] = {};
  FixedText<16> paper;
  int32_t new_paper = 0;
  int32_t chosen_printer = 0;  // by the server
};
static_assert(offsetof(PrinterSetup, plot_feeds) == 20 && offsetof(PrinterSetup, paper) == 88 &&
              offsetof(PrinterSetup, new_paper) == 104);
int send_printer_setup(const char* caller, const PrinterSetup& request);

}  // namespace qt7
