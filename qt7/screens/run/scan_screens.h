// The screens of scans.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"

namespace qt7 {

class ScanScreens {
 public:
  virtual ~ScanScreens() = default;

  // How a failed scan is recovered; 0: the failure is no scan's.
  virtual int GetScanErrOption() = 0;
  virtual void set_scan_recovery(int option) = 0;
  // Where a profile's run leads.
  virtual void AppendAcqNext(int action) = 0;
  virtual void ExecAcqNext(int action) = 0;
  // A scan with an analog probe.
  virtual int xscan_entry(std::string_view title) = 0;
};
ScanScreens& the_scan_screens();  // defined in each program's wiring.cpp

// There are none.
class NoScanScreens : public ScanScreens {
 public:
  int GetScanErrOption() override { return 0; }
  void set_scan_recovery(int) override {}
  void AppendAcqNext(int) override {}
  void ExecAcqNext(int) override {}
  int xscan_entry(std::string_view) override { return kErrNotOffered; }
};

}  // namespace qt7
