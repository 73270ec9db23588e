// The jobs of one printer, one after another: files and lines to print, plots, and set-ups.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "printplot/source/plotter_fonts.h"
#include "printplot/source/printer.h"
#include "qt7/ipc/messages/print_messages.h"

namespace qt7::driver {

class Jobs {
 public:
  explicit Jobs(Printer& printer) : printer_(printer) {}

  // Does a job, and gives the message that tells the spooler how it ended.
  ServerMessage run(const ServerMessage& job);

 private:
  spool::JobStatus status_of(const ServerMessage& job);
  bool make_ready();
  bool print_file(const PrintData& job);
  bool print_lines(std::string_view text, std::string_view path);
  bool print_line(std::string line);
  std::optional<std::string> printable(std::string_view text);
  bool put_on_page(std::string_view bytes);
  bool plot(const PrintData& job);
  bool ProcessCMDTO(const spool::PrinterSetup& setup);
  bool control_pages(const spool::PrinterSetup& setup);
  bool step(bool done, std::string_view what) const;

  Printer& printer_;
  std::optional<PlotterFonts> plotter_fonts_;  // read at the first plot
  bool DidInit = false;
  bool PlotError = false;  // a plot broke off after some of it was sent
  bool didlines = false;   // since the last page control, or a plot that stays on its page
};

}  // namespace qt7::driver
