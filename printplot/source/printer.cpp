#include "printplot/source/printer.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <string>

namespace qt7::driver {

Printer::Printer(int printer_number, std::string_view description, Device& its_device)
    : number(printer_number), device(its_device) {
  if (ReadCodes(description, number, definition)) find_paper(name(), definition.paper, paper);
  FFbef = FFaft = definition.feed == kSingleSheets;
  device.set_timeout(std::chrono::seconds(definition.timeout_s));
  if (definition.kind == kPenPlotter) device.use_xon_xoff();
  if (WritePrinterSetupData(definition, number))
    std::printf("ERROR: %s: unable to write %s\n", name(), printer_setup_file(number).c_str());
}

bool Printer::send(std::string_view bytes) {
  if (device.WRITE(bytes)) return true;
  std::printf("%s: WRITE failed - %s\n", name(), std::strerror(errno));
  return false;
}

bool Printer::send_codes(std::initializer_list<std::string_view> names) {
  return std::ranges::all_of(names, [&](std::string_view code) { return send(named_code(code)); });
}

std::string_view Printer::paper_code(std::string_view suffix) const {
  return named_code(definition.paper.str().append(suffix));
}

std::string_view Printer::page_feed() const {
  const std::string_view eject = named_code("EJECT");
  return eject.empty() ? named_code("FF") : eject;
}

bool Printer::GetPageSize(std::string_view paper_name) {
  if (!find_paper(name(), paper_name, paper)) return false;
  definition.paper = paper_name;
  return true;
}

bool Printer::InitPrinter() {
  return (!takes_pcl() || send_codes({"RESET", "MAPLF", "PORT"})) && send_page_size();
}

bool Printer::Eject() {
  if (!page_is_empty) page_is_empty = send(page_feed());
  return page_is_empty;
}

bool Printer::EndPlot() {
  const auto end_page = [&] { return !FFaft || Eject(); };
  const auto end_line = [&] { return FFaft || send("\n"); };
  if (definition.kind == kDotMatrix) return end_page() && end_line();
  if (!takes_pcl()) return true;
  if (definition.kind == kPenPlotter) return send_codes({"MAPLF", "PORT"});
  return send_codes({"GREND", "CR"}) && end_page() && send_codes({"MAPLF"}) && end_line();
}

// The printer may still count the bytes of a graphics line, and would take commands for dots.
bool Printer::RecoverFromPlotError() {
  constexpr std::string_view kPadding = "    ";
  for (; RecoverFromPlotnb > 0; RecoverFromPlotnb -= static_cast<int>(kPadding.size()))
    if (!send(kPadding)) return false;
  RecoverFromPlotnb = 0;
  return EndPlot();
}

bool Printer::takes_pcl() const {
  return definition.kind != kDotMatrix && !named_code("HASPCL").empty();
}

bool Printer::send_page_size() {
  const std::string_view size = paper_code("SZ");
  if (size.empty()) return true;
  std::printf("Sending pagesize for %s: %d%s\n", definition.paper.c_str(),
              static_cast<unsigned char>(size[0]), std::string(size.substr(1)).c_str());
  return send(size);
}

}  // namespace qt7::driver
