#include "qt7/cad/contour/delivery.h"

#include <cstdio>
#include <utility>

#include "qt7/cad/contour/settings.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/plot/commands/plot_arguments.h"
#include "qt7/plot/printers/printer_table.h"
#include "qt7/plot/report/print_requests.h"

namespace qt7::contour {
namespace {

// A new window, then the five plotters of older programs.
constexpr PageSize gdev_wh[] = {{245, 175}, {250, 200}, {245, 190},
                                {200, 220}, {200, 250}, {220, 200}};

bool is_printer(int device) { return device >= plot::kFirstPrinterDevice; }
bool is_turned(int printer_device) { return printer_device % 2 != 0; }

int check_window(int target) {
  const plot::Engine& plot = plot::current_plot();
  if (target == kNewWindow && plot.IsInitialized()) return kErrOpenAlready;
  const bool usable = plot.IsInitialized() && plot.state().transform.unit != plot::kPixels;
  return target == kOpenWindow && !usable ? kErrNotOpen : kOk;
}

int replay(std::string_view path) {
  plot::Engine& plot = plot::current_plot();
  lprintf(kTraceScans, "   > PlotFile(): %s\n", std::string(path).c_str());
  const int result = plot.PlotFile(path, plot.file().is_open(), false, plot::KeepState::kNever);
  lprintf(kTraceScans, "   < PlotFile(): %d\n", result);
  return plot::name_bad_line(result, path);
}

int show_in_new_window(std::string_view path) {
  const double unit = per_millimetre();
  const plot::Window window = {state().com_mat.inch ? plot::kInches : plot::kMillimetres, 0, 0,
                               unit * state().page.width_mm, unit * state().page.height_mm};
  if (const int error = plot::current_plot().open({.window = window, .style = {.waits = true}}))
    return error;
  const int replayed = replay(path);
  const int closed = plot::CloseDraw(replayed != kOk);
  lprintf(kTraceScans, "   < CloseDraw(): %d\n", closed);
  if (replayed || !closed) return replayed;
  return learning() ? kErrDisplay : kErrAborted;
}

int deliver_plot(std::string_view path, int device) {
  if (const int error = check_window(device)) return error;
  if (!file_exists(path)) return kErrContourOutput;
  if (device == kOpenWindow) return replay(path);
  if (device == kNewWindow) return show_in_new_window(path);
  if (is_printer(device) && state().com_mat2.rotated) device += is_turned(device) ? -1 : 1;
  return plot::print_plot("Plot_File", path, device);
}

int deliver_text(std::string_view path, int device) {
  std::string text;
  if (read_file(path, text)) {
    std::perror("Disp_File()");
    return kErrContourOutput;
  }
  if (device == kTextArea) {
    files().LastWriteFD = device;
    const int viewed = the_run_display().DisplayFile(path, "Contour File Display");
    return viewed != kOk && learning() ? kErrDisplay : kOk;
  }
  int result = kOk;
  if (device == kPrinter) {
    result = CheckNewPage(kFeedOnly, device, 0);
    if (result >= 0) result = SendToPrinter("Disp_File", kPrintAndRemoveFile, path);
  } else {
    result = DoWrite(device, "\f" + text);
    if (result == kOk) result = Fflush(device);
  }
  // What comes next begins a page.
  files().FD[device].CurrentLine = files().FD[device].PageLength + 1;
  return result;
}

}  // namespace

int RemapContOutDev(Co& co, int slot) {
  constexpr int kOlderWord = -1, kFirstPrinterWord = 2;
  const int word = co.ar[slot].u.i;
  int device = word - 1;
  if (word >= kFirstPrinterWord) device = word - kFirstPrinterWord + plot::kFirstPrinterDevice;
  if (word == kOlderWord && (device = plot::device_argument(co, slot, 0)) < 0) return device;

  State& s = state();
  s.graphic_id = device;
  s.gdev_tfss = is_printer(device) ? GetTractorSingle(device) : 0;
  if (is_printer(device)) {
    GetPageSizeMM(device, s.page.width_mm, s.page.height_mm);
    if (is_turned(device)) std::swap(s.page.width_mm, s.page.height_mm);
  } else if (device != kOpenWindow) {
    s.page = gdev_wh[device];
  }
  return set_status(co, slot, check_window(device));
}

int choose_channel(Co& co, int slot) {
  return set_status(co, slot, CanWriteNull(co, slot, state().numeric_id));
}

int Plot_File(std::string_view path) {
  lprintf(kTraceScans, ">>> Plot_File(): %s\n", std::string(path).c_str());
  const int device = std::exchange(state().graphic_id, kUnset);
  const int result = device == kUnset ? kErrContourOutput : deliver_plot(path, device);
  lprintf(kTraceScans, "<<< Plot_File(): %d\n", result);
  return result;
}

int Disp_File(std::string_view path) {
  lprintf(kTraceScans, ">>> Disp_File(): %s\n", std::string(path).c_str());
  const int device = std::exchange(state().numeric_id, kUnset);
  const int result = device == kUnset ? kErrContourOutput : deliver_text(path, device);
  lprintf(kTraceScans, "<<< Disp_File(): %d\n", result);
  return result;
}

}  // namespace qt7::contour
