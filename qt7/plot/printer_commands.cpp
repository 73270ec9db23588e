#include "qt7/plot/printer_commands.h"

#include "qt7/foundation/upcalls.h"
#include "qt7/interpreter/dispatch_table.h"

namespace qt7 {
namespace {

// Value 1: always, 2: on printers with single sheets, others: never.
struct FeedFlags {
  int changed, always, single_sheets;
};
constexpr FeedFlags kBeforePlots = {0x1, 0x2, 0x10}, kAfterPlots = {0x4, 0x8, 0x20};

int feed_flags(const CoArg& argument, const FeedFlags& flags) {
  if (argument.ArgError != 0) return 0;
  const int value = argument.u.i;
  return flags.changed | (value == 1 ? flags.always : value == 2 ? flags.single_sheets : 0);
}

// PRINT/SETUP;printer,paper,feed before plots,feed after plots
int N_10200(Co& co, int) {
  const int printer = co.ar[0].u.i;
  if (!upcalls().HavePrinter(printer)) return 0;
  const std::string_view paper = co.ar[1].ArgError == 0 ? co.ar[1].arg.view() : "";
  return upcalls().SetupPrinter(
      printer, paper, feed_flags(co.ar[2], kBeforePlots) | feed_flags(co.ar[3], kAfterPlots));
}

}  // namespace

void register_printer_handlers() {
  static constexpr HandlerRow kRows[] = {{10200, N_10200}};
  add_handlers(kRows);
}

}  // namespace qt7
