// FORMPLOT: whether fits keep their hits, and the picture of a form error.
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/plot/commands/plot_arguments.h"
#include "qt7/plot/commands/plot_commands.h"
#include "qt7/plot/form/form_plot.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"

namespace qt7::plot {
namespace {

constexpr int kUpperTolerance = 1, kPlotIsOpenText = 1562, kNoHitsText = 1563;

// FORMPLOT/ON
int N_11000(Co&, int) { return Misc.formplot = 1, kOk; }

// FORMPLOT/OFF
int N_11001(Co&, int) { return Misc.formplot = 0, kOk; }

// FORMPLOT/PLOT;data file,plot file,printer,scale,output
int N_11002(Co& co, int) {
  FormRequest request;
  if (const int error = file_argument(co, 0, kFormPlotFile, true, request.data_file)) {
    if (error == kErrFileMissing)
      set_explanation(error, co.ar[0].arg.str() + " " + GetTextPtr(kText20, kNoHitsText));
    return error;
  }
  if (given(co, 1))
    if (const int error = file_argument(co, 1, kPlotFile, false, request.plot_file)) return error;
  int device = device_argument(co, 2, kFirstPrinterDevice);
  if (device < 0) return device;
  // Of the older words, the window means the printer, and the first plotter is used upright.
  if (device <= 1) device += 3;
  request.output = integer_or(co, 4, kFormOnScreen);
  request.tolerance_mm = Tolerance.values[kUpperTolerance][kReportAxes.find('F')];
  request.print = [device](const std::string& path, bool is_temporary) {
    lprintf(trace::kFormPlot, "ExitForm: %s to device %d\n", path.c_str(), device);
    return print_plot("ExitForm", path, device, is_temporary);
  };
  const int result = FormMain(request, the_plot_screen(), current_plot());
  if (result == kErrOpen && current_plot().IsInitialized())
    set_explanation(result, GetTextPtr(kText20, kPlotIsOpenText));
  return result;
}

constexpr HandlerRow kRows[] = {
    {op::kFormplotOn, N_11000}, {op::kFormplotOff, N_11001}, {op::kFormplotPlot, N_11002}};

}  // namespace

void register_form_plot_handlers() { add_handlers(kRows); }

}  // namespace qt7::plot
