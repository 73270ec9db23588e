// The screens of scans.
#pragma once
#include <string_view>

namespace qt7 {

class ScanScreens {
 public:
  virtual ~ScanScreens() = default;

  virtual bool ScanExecStart() = 0;  // the operator lets a scan begin
  // How a failed scan is recovered; 0: the failure is no scan's.
  virtual int GetScanErrOption() = 0;
  virtual int SetDoSync(int option) = 0;  // in a run
  virtual int LearnScanErrProc(int option) = 0;
  // Where a profile's run leads.
  virtual void AppendAcqNext(int action) = 0;
  virtual void ExecAcqNext(int action) = 0;
  // A scan with an analog probe.
  virtual int xscan_entry(std::string_view title) = 0;
};
ScanScreens& the_scan_screens();  // defined in each program's wiring.cpp

}  // namespace qt7
