#include "printplot/source/jobs.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "printplot/source/outside_programs.h"
#include "printplot/source/pen_plotter.h"
#include "printplot/source/raster_plot.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7::driver {
namespace {

// A line fills the whole data area if it needs to.
std::string line_of(const ServerMessage& job) {
  return {job.data.data(), strnlen(job.data.data(), job.data.size())};
}

bool is_landscape(int device) {
  constexpr int kTurned[] = {1, 5, 7, 9, 11};
  return std::ranges::count(kTurned, device) > 0;
}

void choose_feed(const Printer& printer, int32_t flags, const spool::FeedBits& bits, bool& feed) {
  if (!(flags & bits.given)) return;
  const int32_t when = flags & (bits.always | bits.single_sheets);
  feed = when == bits.always ||
         (when == bits.single_sheets && printer.definition.feed == kSingleSheets);
}

// Report files begin with a feed, for the printer may hold a page with lines.
std::string_view without_first_feed(std::string_view text) {
  for (const std::string_view feed : {"\\!2FF", "\\!5EJECT", "\f"})
    if (text.starts_with(feed)) return text.substr(feed.size());
  return text;
}

std::string_view font_spacing(const Printer& printer) {
  return printer.definition.is_japanese() ? named_code("FSPACE") : "";
}

}  // namespace

ServerMessage Jobs::run(const ServerMessage& job) {
  ServerMessage answer = job;
  answer.status = status_of(job);
  if (job.code == spool::kSetupPrinter) {
    auto setup = job.get<spool::PrinterSetup>();
    if (setup.sub_command != spool::kPageControl) setup.sub_command = spool::kPaperAndFeeds;
    answer.set(setup);
    answer.code = spool::kSetupAnswer;
    answer.other_pid = job.pid;
    return answer;
  }
  auto data = job.get<PrintData>();
  if (answer.status == spool::kPlotFailed) {
    data.damaged_line = printer_.damaged_line;
    answer.set(data);
  }
  if (job.code != kPrintLine && data.delete_after == 1 && remove_file(data.file))
    std::printf("ERROR: %s: unable to remove %s\n", printer_.name(), data.file.str().c_str());
  answer.code = spool::kRoles[printer_.number].job_ended;
  return answer;
}

spool::JobStatus Jobs::status_of(const ServerMessage& job) {
  const auto printed_if = [](bool done) { return done ? spool::kPrinted : spool::kPrinterFailed; };
  if (job.code == spool::kSetupPrinter)
    return printed_if(ProcessCMDTO(job.get<spool::PrinterSetup>()));
  if (!make_ready()) return spool::kPrinterFailed;
  switch (job.code) {
    case spool::kPlot:
    case kPlotAndDelete:
    case spool::kPlotOnDevice:
    case spool::kPlotOnDeviceAndDelete:
      return plot(job.get<PrintData>()) ? spool::kPrinted : spool::kPlotFailed;
    case spool::kPrint:
    case kPrintAndDelete:
    case spool::kPrintOnDevice:
    case spool::kPrintOnDeviceAndDelete:
      return printed_if(print_file(job.get<PrintData>()));
    case kPrintLine:
      return printed_if(print_line(line_of(job)));
    default:
      return spool::kPlotFailed;
  }
}

bool Jobs::make_ready() {
  if (PlotError) {
    if (!printer_.RecoverFromPlotError()) return false;
    PlotError = false;
  } else if (!DidInit && !step(printer_.InitPrinter(), "Initialization")) {
    return false;
  }
  return DidInit = true;
}

bool Jobs::print_file(const PrintData& job) {
  const std::string path = job.file.str(), requested = job.requested_file.str();
  std::printf("Start Print: %s on %s\n", requested.c_str(), printer_.name());
  std::string text;
  if (read_file(path, text)) {
    std::printf("ERROR: %s: unable to open %s\n", printer_.name(), path.c_str());
    return false;
  }
  const bool on_new_page = printer_.page_is_empty || printer_.ffpending;
  const bool printed = JCFile(printer_, path, text) &&
                       step(printer_.send(font_spacing(printer_)), "FONTSPACING") &&
                       step(printer_.send_codes({"INITLN"}), "INITLN") &&
                       print_lines(on_new_page ? without_first_feed(text) : text, path);
  printer_.device.reopen();
  std::printf("End Print: %s on %s\n", requested.c_str(), printer_.name());
  return printed;
}

bool Jobs::print_lines(std::string_view text, std::string_view path) {
  const std::string what = "PRINTLINE for " + std::string(path);
  while (!text.empty()) {
    const std::string_view line = text.substr(0, std::min(text.find('\n'), text.size()) + 1);
    const auto bytes = printable(line);
    if (!bytes || !step(put_on_page(*bytes), what)) return false;
    text.remove_prefix(line.size());
  }
  return true;
}

bool Jobs::print_line(std::string line) {
  if (!step(printer_.send(font_spacing(printer_)), "FONTSPACING") || !JCLine(printer_, line))
    return false;
  const bool feed_was_pending = printer_.ffpending;
  const auto bytes = printable(line);
  if (feed_was_pending && !printer_.ffpending) printer_.device.reopen();
  return bytes && step(printer_.send_codes({"INITLN"}), "INITLN") &&
         step(put_on_page(*bytes), "PRINTLINE");
}

// The bytes for a line, once the page that waited for it has been fed; none when that failed.
std::optional<std::string> Jobs::printable(std::string_view text) {
  const std::string printed = MapCodes(text, "");
  // The operator's way to try out a changed code file.
  if (printed == "ReadCodeFile") {
    std::printf("Reading code file again: %s\n", printer_.definition.code_file.c_str());
    ReadCodeFile(printer_.name(), printer_.definition.code_file);
    plotter_fonts_.reset();
    return "";
  }
  if (!printed.empty()) {
    if (printer_.ffpending && !step(printer_.Eject(), "PRINTER_BEGIN")) return {};
    printer_.ffpending = false;
  }
  return MapCodes(text, printer_.page_feed());
}

bool Jobs::put_on_page(std::string_view bytes) {
  const uint64_t taken_before = printer_.device.bytes_taken();
  const bool sent = printer_.send(bytes);
  if (printer_.device.bytes_taken() == taken_before) return sent;
  printer_.page_is_empty = sent && bytes.ends_with(printer_.page_feed());
  didlines = true;
  return sent;
}

bool Jobs::plot(const PrintData& job) {
  const std::string path = job.file.str(), requested = job.requested_file.str();
  std::printf("Start Plot: %s on %s\n", requested.c_str(), printer_.name());
  const uint64_t taken_before = printer_.device.bytes_taken();
  const bool page_was_empty = printer_.page_is_empty;
  printer_.damaged_line = 0;
  const bool turned = is_landscape(job.device);
  const bool plotted = (printer_.definition.kind == kPenPlotter
                            ? plot_with_pens(printer_, plotter_fonts_, path, turned)
                            : plot_in_dots(printer_, path, turned)) &&
                       printer_.EndPlot();
  const bool begun = printer_.device.bytes_taken() != taken_before;
  PlotError = !plotted && begun;
  if (!PlotError) printer_.RecoverFromPlotnb = 0;
  if (!begun) printer_.page_is_empty = page_was_empty;
  if (begun && !printer_.page_is_empty) didlines = true;
  printer_.device.reopen();
  std::printf("End plot: %s on %s\n", requested.c_str(), printer_.name());
  return plotted;
}

// Every run sends these to all printers, so one that is switched off hears of it only when it has a
// page to feed. The next job brings the paper's codes.
bool Jobs::ProcessCMDTO(const spool::PrinterSetup& setup) {
  if (setup.sub_command == spool::kPageControl) return control_pages(setup);
  if (setup.sub_command != spool::kPaperAndFeeds) return true;
  choose_feed(printer_, setup.plot_feeds, spool::kFeedBefore, printer_.FFbef);
  choose_feed(printer_, setup.plot_feeds, spool::kFeedAfter, printer_.FFaft);
  if (!setup.paper.empty()) printer_.GetPageSize(setup.paper);
  if (setup.new_paper) DidInit = false;
  return true;
}

// A feed that fails changes nothing, so that the operator can have it tried again.
bool Jobs::control_pages(const spool::PrinterSetup& setup) {
  const bool feed_now = setup.page_feed && didlines && !printer_.page_is_empty;
  if (feed_now && !(make_ready() &&
                    step(printer_.Eject(), setup.program_ends ? "PRINTER_END" : "PRINTER_BEGIN")))
    return false;
  if (feed_now && setup.program_ends) printer_.device.reopen();
  printer_.ffpending = setup.page_feed && !feed_now && !setup.program_ends;
  didlines = false;
  return true;
}

bool Jobs::step(bool done, std::string_view what) const {
  if (!done)
    std::printf("ERROR: %s: Unable to do %s\n", printer_.name(), std::string(what).c_str());
  return done;
}

}  // namespace qt7::driver
