#include "qt7/plot/report/printer_commands.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/printers/printer_table.h"
#include "qt7/plot/report/print_state.h"

namespace qt7 {
namespace {

// Value 1: always, 2: on printers with single sheets, others: never.
int feed_flags(const Co& co, int slot, const spool::FeedBits& flags) {
  if (!given(co, slot)) return 0;
  const int value = co.ar[slot].u.i;
  return flags.given | (value == 1 ? flags.always : value == 2 ? flags.single_sheets : 0);
}

// PRINT/SETUP;printer,paper,feed before plots,feed after plots
int N_10200(Co& co, int) {
  const int printer = co.ar[0].u.i;
  if (printer < 0 || printer >= kPrinters) return kErrBadRequest;
  PrinterDefinition& definition = PrIn[printer];
  if (definition.description.view().starts_with('?')) return 0;  // no driver has described it

  spool::PrinterSetup request;
  request.sub_command = spool::kPaperAndFeeds;
  request.printer = printer;
  request.plot_feeds = feed_flags(co, 2, spool::kFeedBefore) | feed_flags(co, 3, spool::kFeedAfter);
  bool paper_given = given(co, 1);
  PaperSize size;
  if (paper_given && !find_paper("PRINT/SETUP", co.ar[1].arg, size)) {
    constexpr int kPaperStaysText = 1662;
    if (learning()) return mark_argument(co, 1, kErrNoSuchSwitch);
    remark_on(co, kPaperStaysText);
    paper_given = false;
  }
  if (paper_given && co.ar[1].arg != definition.paper.view()) {
    if (co.ar[1].arg.view().size() > request.paper.capacity()) return kErrTooLong;
    request.paper = co.ar[1].arg.view();
    request.new_paper = 1;
  }
  if (const int error = send_printer_setup("PRINT/SETUP", request)) return error;
  if (paper_given) {
    definition.paper = co.ar[1].arg.view();
    GetPageSize(definition.paper, printer);
  }
  return 0;
}

// PRINTER/REDIRECT;printer or file,append
int N_10201(Co& co, int) {
  constexpr int kFileName = -1;
  const int target = co.ar[0].u.i;
  if (target == kFileName) {
    CurrPrRedirect = kUsualPrinter;
    const std::string_view name = co.ar[0].arg;
    const bool append = given(co, 1) && co.ar[1].u.i == 1;
    if (const int error = OpenPrinter(name, name, append ? "a+" : "w+")) return error;
    CurrPrRedirect = kIntoFile;
  } else if (target >= 0 && target < kPrinters) {
    if (is_pen_plotter(target))
      return mark_argument(co, 0, error_about(kErrBadRequest, PrIn[target].description));
    CurrPrRedirect = 2 * target + 6;
    return std::min(ClosePrinter(), 0);
  }
  return 0;
}

}  // namespace

void register_printer_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kPrintSetup, N_10200},
                                         {op::kPrinterRedirect, N_10201}};
  add_handlers(kRows);
}

}  // namespace qt7
