// What the screens of scans answer to the folders below them.
#pragma once
#include "qt7/screens/automatic/scan_progress.h"
#include "qt7/screens/run/scan_screens.h"
#include "qt7/screens/scan/scan_error.h"
#include "qt7/screens/scan/scan_questions.h"

namespace qt7 {

class ScanWindows : public NoScanScreens {
 public:
  bool ScanExecStart() override { return qt7::ScanExecStart(); }
  int GetScanErrOption() override { return qt7::GetScanErrOption(); }
  int SetDoSync(int option) override { return qt7::SetDoSync(option); }
  int xscan_entry(std::string_view title) override { return qt7::xscan_entry(title); }
};

}  // namespace qt7
