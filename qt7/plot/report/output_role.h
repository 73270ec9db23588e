// Reports and printers, as the folders below them see them.
#pragma once
#include <string_view>

#include "qt7/plot/printers/printer_table.h"
#include "qt7/plot/report/auto_report.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/plot/report/tolerance_tables.h"
#include "qt7/store/roles/output.h"

namespace qt7 {

class ReportsAndPrinters : public Output {
 public:
  void load_report_tables() override { qt7::load_report_tables(); }
  int AutoReport(const FeatureRec& feature) override { return auto_report(feature); }
  void InitPrinterSettings() override { qt7::InitPrinterSettings(); }
  bool HavePrinter(int printer) override {
    return printer >= 0 && printer < kPrinters && qt7::HavePrinter[printer];
  }
  bool PrintsText(int printer) override { return HavePrinter(printer) && !is_pen_plotter(printer); }
  int SendToPrinter(int request, std::string_view text) override {
    return qt7::SendToPrinter("PRINT", request, text);
  }
  int SendFormFeeds(int printer, bool program_ends, int count) override {
    return send_form_feeds(printer, program_ends, count);
  }
  void ResetPrinterRedirection() override { qt7::ResetPrinterRedirection(); }
};

// For programs that print by themselves. The drivers of an earlier session have left their
// descriptions behind, but nobody would answer a page feed.
class ReportsWithoutDrivers : public ReportsAndPrinters {
 public:
  void InitPrinterSettings() override {
    for (int printer = 0; printer < kPrinters; ++printer) GetPageSize(PrIn[printer].paper, printer);
    GetXScreenSize();
  }
};

}  // namespace qt7
