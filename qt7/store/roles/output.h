// Who reports features and prints.
#pragma once
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

class Output {
 public:
  virtual ~Output() = default;

  virtual void load_report_tables() = 0;
  // Reports a stored feature on every device that wants all features.
  virtual int AutoReport(const FeatureRec& feature) = 0;

  virtual void InitPrinterSettings() = 0;
  virtual bool HavePrinter(int printer) = 0;
  virtual bool PrintsText(int printer) = 0;  // false for a pen plotter
  // request 10 prints a file and removes it, 33 prints a piece of text.
  virtual int SendToPrinter(int request, std::string_view text) = 0;
  virtual int SendFormFeeds(int printer, bool program_ends, int count) = 0;
  virtual void ResetPrinterRedirection() = 0;
};
Output& the_output();  // defined in each program's wiring.cpp

}  // namespace qt7
